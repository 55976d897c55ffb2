#version 300 es
in vec2 aPos;
out vec2 vUv;

// The top row of the output shows the top row of the picture.
void main() {
  vUv = vec2(aPos.x * 0.5 + 0.5, 0.5 - aPos.y * 0.5);
  gl_Position = vec4(aPos, 0.0, 1.0);
}
