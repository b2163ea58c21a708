// One triangle that covers all of the picture; drawn as three vertices without data.
void main() {
    POSITION(vec4((VERTEX_NUMBER & 1) * 4 - 1, (VERTEX_NUMBER >> 1) * 4 - 1, 0, 1));
}
