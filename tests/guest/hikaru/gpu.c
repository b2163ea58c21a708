#include "gpu.h"

#include "interrupts.h"
#include "numbers.h"
#include "textures.h"

#define LIST_ADDRESS 0x15000070u
#define LIST_STACK 0x15000074u
#define LIST_CONTROL 0x15000058u
enum { ListRuns = 3 };
// Where things lie in command RAM, and what the graphics chips call it.
enum { ShapesPlace = 0x1000, ListsPlace = 0x200000, ListBytes = 0x80000, StackPlace = 0x3FFFFC };

uint32_t* next_word;
static int list_now;
static uint32_t next_shape = ShapesPlace;
static uint32_t lists_shown;
static unsigned strip_length;
static bool strip_mirrored;

// --- Lists

static uint32_t* command_ram(uint32_t place) {
    return (uint32_t*)(UNCACHED | COMMAND_RAM | place);
}

void begin_list(void) {
    list_now = 1 - list_now;
    next_word = command_ram(ListsPlace + (uint32_t)list_now * ListBytes);
}

void show_list(void) {
    word(0x1C2);  // the end
    sleep_until(ListEnds, lists_shown++);
    WORD(LIST_ADDRESS) = GPU_COMMAND_RAM | (ListsPlace + (uint32_t)list_now * ListBytes);
    WORD(LIST_STACK) = GPU_COMMAND_RAM | StackPlace;
    WORD(LIST_CONTROL) = ListRuns;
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
    word(0x082);
    next_shape = (uint32_t)next_word & 0x3FFFFF;
}

void call(ListAddress shape) {
    word(0x052);
    word(shape >> 2);
}

// --- Views and places

static uint32_t halves(int low, int high) {
    return (uint32_t)(low & 0xFFFF) | (uint32_t)high << 16;
}

static uint32_t bytes(int first, int second, int third) {
    return (uint32_t)(first | second << 8 | third << 16);
}

void use_view(const View* view) {
    word(0x021);
    real(view->focal);
    real(view->focal);
    real(view->near);
    word(0x221);
    word(halves(320, 240));
    word(halves(0, 0));
    word(halves(640, 480));
    word(0x421);
    real(1);
    real(0);
    word((uint32_t)view->group << 29);
    // Fog is told by how fast it thickens and by where it hides everything.
    const bool clear = view->fog_to <= view->fog_from;
    word(0x621);
    word(bytes(view->fog[0], view->fog[1], view->fog[2]));
    real(clear ? 0 : 1 / (view->fog_to - view->fog_from));
    real(clear ? 0 : view->near / view->fog_to);
    word(0x811u | (uint32_t)view->ambient[0] << 16);
    word(halves(view->ambient[1], view->ambient[2]));
    word(0x004 | (uint32_t)view->group << 16);
    word(0x003 | (uint32_t)view->group << 16);

    word(0x691 | 255 << 16);  // every surface takes all of the light that comes from everywhere
    word(halves(255, 255));
}

static void rows(uint32_t command, const Matrix* m) {
    const Point* const row = &m->right;
    for (uint32_t i = 0; i < 4; ++i) {
        word(command | i << 16);
        real(row[i].x);
        real(row[i].y);
        real(row[i].z);
    }
}

void place_camera(const Matrix* world) {
    rows(0x161, world);
}

void place(const Matrix* shape) {
    rows(0x161 | 1 << 13 | 1 << 14, shape);  // the chips join it to the camera's
}

// --- Surfaces

void polygons(PolygonType type, uint8_t alpha) {
    word(0x103 | (uint32_t)type << 9 | (uint32_t)alpha << 24);
}

void surface(const Surface* s) {
    word(0x881 | (uint32_t)s->lit << 16 | (uint32_t)s->foggy << 18 | (uint32_t)s->textured << 19);
    word(0xA81 | (uint32_t)s->blending << 16);
    word(0x491);
    word(bytes(s->shine[0], s->shine[1], s->shine[2]) | (uint32_t)s->sharpness << 24);
}

// Plain surfaces take the first of both, textured ones multiply their texels by the second.
void colour(int red, int green, int blue) {
    word(0x091);
    word(bytes(red, green, blue));
    word(0x291);
    word(bytes(red, green, blue));
}

// --- Lights

void use_lights(const Light lights[Lights]) {
    for (uint32_t i = 0; i < Lights; ++i) {
        const Light* const light = &lights[i];
        const bool near = light->reach > 0;
        const float area = light->reach * light->reach;
        word(0x061 | (near ? 1 << 16 : 0));  // weaker with the square of the distance, or always the same
        real(near ? -1 / area : 1);
        real(near ? -area : 1);
        word(0);
        word(0x961 | (near ? 0x10000 : 0x8000));
        real(light->place.x);
        real(light->place.y);
        real(light->place.z);
        word(0x051);
        word((uint32_t)(light->red * 255) | (uint32_t)(light->green * 255) << 10 |
             (uint32_t)(light->blue * 255) << 20);
        word(0x104 | i << 16);
    }
    word(0x1064);
    word(halves(0, 1));
    word(halves(2, 3));
    word(0);
    word(0x1043);
}

// --- Vertices

void begin_strip(bool mirrored) {
    strip_length = 0;
    strip_mirrored = mirrored;
}

void faint_vertex(Point at, Point normal, float u, float v, uint8_t alpha) {
    enum { Triangle = 7 << 9, Flipped = 1, Moved = 3 << 13 };
    // Every second triangle has its corners the other way round.
    const uint32_t triangle =
        strip_length < 2 ? 0 : Triangle | ((strip_length & 1) != strip_mirrored ? Flipped : 0);
    ++strip_length;
    word(0x1B8 | triangle | Moved | (uint32_t)alpha << 24);
    real(at.x);
    real(at.y);
    real(at.z);
    word(halves((int)(u * texture_size.width * 16), (int)(v * texture_size.height * 16)));
    real(normal.x);
    real(normal.y);
    real(normal.z);
}

void vertex(Point at, Point normal, float u, float v) {
    faint_vertex(at, normal, u, v, 255);
}
