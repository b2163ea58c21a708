// Draws one triangle that covers the whole picture. This needs no vertex data.
void main() {
    POSITION(vec4((VERTEX_NUMBER & 1) * 4 - 1, (VERTEX_NUMBER >> 1) * 4 - 1, 0, 1));
}
