/*
 * Draws flat rectangles with the 3D hardware, using matrices that turn units into pixels.
 * begin_writing() must come first, since it replaces the camera and forgets the surface left by
 * the 3D picture. After that, each drawing function takes a pen, which sends commands only when
 * the pen changes, and then sends one strip of four vertices per rectangle or letter. The opacity
 * is kept here and goes into every vertex.
 */
#include "writing.h"

#include "letters.h"
#include "numbers.h"
#include "textures.h"

typedef enum { NoPen, TextPen, AreaPen, LightPen } Pen;
static Pen pen;
static uint8_t opacity;

// Sets the surface and the texture if the pen has changed. Does not set the colour.
static void take_pen(Pen wanted) {
    static const Surface surfaces[] = {
        [TextPen] = {.textured = true}, [AreaPen] = {0}, [LightPen] = {.textured = true, .blending = Added}};
    if (pen == wanted) return;
    pen = wanted;
    surface(&surfaces[wanted]);
    texture(wanted == TextPen ? LetterTexture : Glow);
}

void begin_writing(void) {
    // The rectangles lie at distance 1, where a focal length of 1 leaves sizes unchanged, and
    // beyond `near`.
    static const View view = {.focal = 1, .near = 0.5f, .group = 1};
    static const Matrix unmoved = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};
    use_view(&view);
    place_camera(&unmoved);
    // With this matrix, one unit is one pixel, and y points down.
    place(&(Matrix){{1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {-320, 240, -1}});
    polygons(Background, 255);  // polygons of this type are drawn in the order in which they are written
    // Makes the next take_pen() send its surface and texture, whatever was set before.
    pen = NoPen;
    fade(1);
}

void fade(float wanted) {
    opacity = (uint8_t)(255 * wanted);
}

static void draw_area(float x, float y, float width, float height, TexturePlace from, TexturePlace size) {
    begin_strip(false);
    // The corners come as upper left, lower left, upper right and lower right, the order that a
    // strip needs to cover the rectangle with two triangles.
    for (int i = 0; i < 4; ++i) {
        const float right = (float)(i >> 1), down = (float)(i & 1);
        faint_vertex((Point){x + width * right, y + height * down, 0}, (Point){0, 0, 1},
                     from.u + size.u * right, from.v + size.v * down, opacity);
    }
}

void write_text(float x, float y, float height, Side side, const char* text) {
    const float unit = height / 6, pixel = unit / LetterUnit;
    // Each letter adds a gap of 1.5 units behind it. Starting below zero removes the gap after the
    // last letter, which would push centred text to the left.
    float length = -1.5f * unit;
    for (const char* at = text; *at; ++at) length += (letter_width(*at) + 1.5f) * unit;
    if (side == Centre) x -= length / 2;
    if (side == Right) x -= length;
    take_pen(TextPen);
    for (const char* at = text; *at; ++at) {
        const TexturePlace size = {(float)LetterCellWidth / LetterTextureSide,
                                   (float)LetterCellHeight / LetterTextureSide};
        // The cell starts a margin before the letter, so that the letter itself begins at x. A
        // height of 36 gives a unit of 6 and draws each texel one pixel wide.
        if (*at != ' ')
            draw_area(x - LetterMargin * pixel, y - LetterMargin * pixel, LetterCellWidth * pixel,
                      LetterCellHeight * pixel, letter_place(*at), size);
        x += (letter_width(*at) + 1.5f) * unit;
    }
}

void write_number(float x, float y, float height, Side side, uint32_t number) {
    // The largest number, 4294967295, has ten digits, and the terminating 0 needs one more byte.
    // The digits are written from the end backwards, and 0 still gets one digit.
    char text[11], *at = &text[10];
    *at = 0;
    do *--at = (char)('0' + number % 10);
    while ((number /= 10) > 0);
    write_text(x, y, height, side, at);
}

void fill_area(float x, float y, float width, float height) {
    take_pen(AreaPen);
    draw_area(x, y, width, height, (TexturePlace){0, 0}, (TexturePlace){0, 0});
}

void light_area(float x, float y, float size) {
    take_pen(LightPen);
    draw_area(x - size / 2, y - size / 2, size, size, (TexturePlace){0, 0}, (TexturePlace){1, 1});
}
