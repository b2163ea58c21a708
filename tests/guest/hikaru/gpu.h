// The graphics chips, which draw pictures from command lists. An example:
//
//     begin_list();
//     use_view(&view);
//     place_camera(&camera);
//     place(&somewhere);
//     polygons(Opaque, 255);
//     surface(&(Surface){.lit = true});
//     colour(255, 200, 120);
//     begin_strip(false);
//     vertex(corner, normal, 0, 0); ...
//     show_list();                       // drawn now, shown two pictures later
//
// The chips read lists from command RAM or from the slave's RAM. A list can call other lists, so each shape
// is written only once and can then be drawn in many places. Settings such as the colour apply until they are
// changed.
#pragma once

#include "board.h"

typedef struct {
    float x, y, z;
} Point;
typedef struct {
    Point right, up, back, origin;  // the directions of the three axes, and the place where they meet
} Matrix;

// --- Lists
typedef uint32_t ListAddress;  // an address as the graphics chips see it
#define GPU_COMMAND_RAM 0x48000000u
#define GPU_SLAVE_RAM 0x40000000u

void word(uint32_t value);  // writes a word into the list

void begin_list(void);  // begins the list of the next picture
void show_list(void);
// Begins a list that other lists can call, in any later picture.
ListAddress begin_shape(void);
// Like begin_shape(), but for the slave. Writes the list into the slave's own RAM, at `place`.
ListAddress begin_slave_shape(uint32_t place);
void end_shape(void);
void call(ListAddress shape);

// --- The view
typedef struct {
    // `focal` is the focal length in pixels, for a picture 640 pixels wide. Nothing closer than `near` is
    // drawn.
    float focal, near;
    uint8_t group;  // 0 to 7; higher groups are drawn over lower groups
    float fog_from, fog_to;
    uint8_t fog[3];
    uint8_t ambient[3];  // light that comes from everywhere
} View;
void use_view(const View* view);
// `world` contains the world's axes and origin, as seen from the eye. The eye looks along -z.
void place_camera(const Matrix* world);
void place(const Matrix* shape);  // the shape's place in the world

// --- Polygons. Opaque polygons are drawn first, then polygons with holes, then translucent polygons.
typedef enum { Opaque = 1, WithHoles = 4, Background = 5, Translucent = 6 } PolygonType;
void polygons(PolygonType type, uint8_t opacity);

typedef enum { Mixed = 0, Added = 2 } Blending;
typedef struct {
    bool lit, textured, foggy;
    Blending blending;
    uint8_t shine[3], sharpness;  // colour and sharpness of the lights' reflections
} Surface;
void surface(const Surface* surface);
void colour(int red, int green, int blue);

typedef enum { Grain, Ripples, Tree, Paper, Moon, Glow, LetterTexture, Textures } Texture;
void texture(Texture texture);
void make_textures(void);  // call this once, before the first picture

// --- Lights. Four of them shine at a time. Their places and directions are relative to the eye.
enum { Lights = 4 };
typedef struct {
    Point place;  // if `reach` is 0: the direction that the light comes from
    float reach;
    float red, green, blue;  // 0 to 4
} Light;
void use_lights(const Light lights[Lights]);

// --- Vertices form strips of triangles. From the third vertex on, each vertex makes a triangle with the
// previous two. Triangles are invisible from behind, so the order of the corners matters. The order for a
// wall is upper left, lower left, upper right, lower right. For a floor, the far corners count as the upper
// corners.
void begin_strip(bool mirrored);  // mirrored strips are seen from the other side
// u and v are the place in the texture, as fractions of its size.
void vertex(Point place, Point normal, float u, float v);
void faint_vertex(Point place, Point normal, float u, float v, uint8_t opacity);
