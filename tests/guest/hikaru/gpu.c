#include "gpu.h"

#include "interrupts.h"
#include "numbers.h"
#include "textures.h"

#define LIST_ADDRESS WORD(0x15000070u)
#define LIST_STACK WORD(0x15000074u)
#define LIST_CONTROL WORD(0x15000058u)
enum { ListRuns = 3 };

// The layout of the command RAM.
enum { ShapesPlace = 0x1000, ListsPlace = 0x200000, ListBytes = 0x80000, StackPlace = 0x3FFFFC };

// --- The commands of a list. Most commands contain a number N or flags in their upper half. Many commands
// are followed by words with more values.
enum {
    EndList = 0x1C2,
    CallList = 0x052,  // address / 4
    ReturnFromList = 0x082,

    SetFocus = 0x021,        // horizontal focal length, vertical focal length, distance of the near plane
    SetPicture = 0x221,      // the picture's centre, upper left corner and lower right corner
    SetDepth = 0x421,        // the range of depths, then a word with the group in its highest bits
    SetFog = 0x621,          // the fog's colour, how fast it thickens, and where it is thickest
    SetViewAmbient = 0x811,  // N is red; the next word has green and blue
    KeepView = 0x004,        // saves the view as number N
    UseView = 0x003,         // selects the saved view with number N
    SetMatrixRow = 0x161,    // row N, three numbers
    InWorld = 1 << 13 | 1 << 14,  // the chips combine this matrix with the camera's

    SetPolygons = 0x103,  // type << 9, opacity << 24
    SetDiffuse = 0x091,   // a colour for plain surfaces
    SetSecond = 0x291,    // a colour that texels are multiplied by
    SetShine = 0x491,     // a colour, with the sharpness in the highest byte
    SetAmbient = 0x691,   // N is red; the next word has green and blue
    SetSurface = 0x881,   // bits 16: lit, 18: foggy, 19: textured
    SetBlending = 0xA81,

    SetLightReach = 0x061,  // two numbers that say how the light weakens with distance
    SetLightColour = 0x051,
    SetLightPlace = 0x961 | 1 << 16,
    SetLightDirection = 0x961 | 1 << 15,
    KeepLight = 0x104,
    KeepLightSet = 0x1064,  // the numbers of four lights
    UseLightSet = 0x1043,

    PushVertex = 0x1B8,  // place, texel, normal
};

static uint32_t* next_word;
static int list_now;
static uint32_t next_shape = ShapesPlace;
static uint32_t lists_shown;
static unsigned strip_length;
static bool strip_mirrored;

void word(uint32_t value) {
    *next_word++ = value;
}

static void real(float value) {
    word(bits_of(value));
}

static void point(Point p) {
    real(p.x);
    real(p.y);
    real(p.z);
}

static uint32_t halves(int low, int high) {
    return (uint32_t)(low & 0xFFFF) | (uint32_t)high << 16;
}

static uint32_t bytes(const uint8_t* colour) {
    return (uint32_t)(colour[0] | colour[1] << 8 | colour[2] << 16);
}

// --- Lists

static uint32_t* command_ram(uint32_t place) {
    return (uint32_t*)(UNCACHED | COMMAND_RAM | place);
}

// While one list is drawn, the next one is written.
void begin_list(void) {
    list_now = 1 - list_now;
    next_word = command_ram(ListsPlace + (uint32_t)list_now * ListBytes);
}

void show_list(void) {
    word(EndList);
    sleep_until(ListEnds, lists_shown++);
    LIST_ADDRESS = GPU_COMMAND_RAM | (ListsPlace + (uint32_t)list_now * ListBytes);
    LIST_STACK = GPU_COMMAND_RAM | StackPlace;
    LIST_CONTROL = ListRuns;
}

ListAddress begin_shape(void) {
    next_word = command_ram(next_shape);
    return GPU_COMMAND_RAM | next_shape;
}

ListAddress begin_slave_shape(uint32_t place) {
    next_word = (uint32_t*)(UNCACHED | RAM | place);
    return GPU_SLAVE_RAM | place;
}

void end_shape(void) {
    word(ReturnFromList);
    next_shape = (uint32_t)next_word & 0x3FFFFF;
}

void call(ListAddress shape) {
    word(CallList);
    word(shape >> 2);
}

// --- Views and places

void use_view(const View* view) {
    word(SetFocus);
    real(view->focal);
    real(view->focal);
    real(view->near);
    word(SetPicture);
    word(halves(320, 240));
    word(halves(0, 0));
    word(halves(640, 480));
    word(SetDepth);
    real(1);
    real(0);
    word((uint32_t)view->group << 29);
    const bool clear = view->fog_to <= view->fog_from;
    word(SetFog);
    word(bytes(view->fog));
    real(clear ? 0 : 1 / (view->fog_to - view->fog_from));  // how fast the fog thickens
    real(clear ? 0 : view->near / view->fog_to);
    word(SetViewAmbient | (uint32_t)view->ambient[0] << 16);
    word(halves(view->ambient[1], view->ambient[2]));
    word(KeepView | (uint32_t)view->group << 16);
    word(UseView | (uint32_t)view->group << 16);
    // Every surface reflects all of the ambient light.
    word(SetAmbient | 255 << 16);
    word(halves(255, 255));
}

static void set_matrix(uint32_t which, const Matrix* matrix) {
    const Point* const rows = &matrix->right;
    for (uint32_t row = 0; row < 4; ++row) {
        word(SetMatrixRow | which | row << 16);
        point(rows[row]);
    }
}

void place_camera(const Matrix* world) {
    set_matrix(0, world);
}

void place(const Matrix* shape) {
    set_matrix(InWorld, shape);
}

// --- Surfaces

void polygons(PolygonType type, uint8_t opacity) {
    word(SetPolygons | (uint32_t)type << 9 | (uint32_t)opacity << 24);
}

void surface(const Surface* s) {
    word(SetSurface | (uint32_t)s->lit << 16 | (uint32_t)s->foggy << 18 | (uint32_t)s->textured << 19);
    word(SetBlending | (uint32_t)s->blending << 16);
    word(SetShine);
    word(bytes(s->shine) | (uint32_t)s->sharpness << 24);
}

void colour(int red, int green, int blue) {
    const uint8_t both[] = {(uint8_t)red, (uint8_t)green, (uint8_t)blue};
    word(SetDiffuse);
    word(bytes(both));
    word(SetSecond);
    word(bytes(both));
}

// --- Lights

void use_lights(const Light lights[Lights]) {
    for (uint32_t i = 0; i < Lights; ++i) {
        const Light* const light = &lights[i];
        const bool near = light->reach > 0;
        const float area = light->reach * light->reach;
        // With bit 16, a light weakens with the square of the distance. Without it, distance does not matter.
        word(SetLightReach | (near ? 1 << 16 : 0));
        real(near ? -1 / area : 1);
        real(near ? -area : 1);
        word(0);
        word(near ? SetLightPlace : SetLightDirection);
        point(light->place);
        word(SetLightColour);
        word((uint32_t)(light->red * 255) | (uint32_t)(light->green * 255) << 10 |
             (uint32_t)(light->blue * 255) << 20);
        word(KeepLight | i << 16);
    }
    word(KeepLightSet);
    word(halves(0, 1));
    word(halves(2, 3));
    word(0);
    word(UseLightSet);
}

// --- Vertices

void begin_strip(bool mirrored) {
    strip_length = 0;
    strip_mirrored = mirrored;
}

void faint_vertex(Point at, Point normal, float u, float v, uint8_t opacity) {
    enum { Triangle = 7 << 9, Flipped = 1, Moved = 3 << 13 };
    // In every second triangle of a strip, the corners are in the opposite order.
    const uint32_t flipped = (strip_length & 1) != strip_mirrored ? Flipped : 0;
    const uint32_t triangle = strip_length < 2 ? 0 : Triangle | flipped;
    ++strip_length;
    word(PushVertex | triangle | Moved | (uint32_t)opacity << 24);
    point(at);
    word(halves((int)(u * texture_size.width * 16), (int)(v * texture_size.height * 16)));
    point(normal);
}

void vertex(Point at, Point normal, float u, float v) {
    faint_vertex(at, normal, u, v, 255);
}
