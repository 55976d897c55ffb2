// A few colours on a grid of large pixels, as in old games and on e-paper.
uniform int uPalette, uMatrix;
uniform float uPixel, uContrast, uBrightness;
uniform vec3 uDark, uLight;

float bayer2(vec2 cell) {
  vec2 v = floor(cell);
  return fract(0.5 * v.x + 0.75 * v.y * v.y);
}

float bayer4(vec2 cell) {
  return 0.25 * bayer2(cell / 2.0) + bayer2(cell);
}

float bayer8(vec2 cell) {
  return 0.25 * bayer4(cell / 2.0) + bayer2(cell);
}

vec3 shade(float index) {
  if (uPalette == 2) return index < 0.5 ? uDark : uLight;
  if (uPalette == 0) return vec3(index < 0.5 ? 0.078 : 0.949);
  if (index < 0.5) return vec3(0.059, 0.220, 0.059);
  if (index < 1.5) return vec3(0.188, 0.384, 0.188);
  return index < 2.5 ? vec3(0.545, 0.675, 0.059) : vec3(0.608, 0.737, 0.059);
}

void main() {
  float size = max(uPixel * unit(), 1.0);
  vec2 cell = floor(vUv * uSize / size);
  float light = (lum(fetchRgb((cell + 0.5) * size)) - 0.5) * uContrast + 0.5 + uBrightness;
  float threshold = uMatrix == 0 ? bayer4(cell) : bayer8(cell);
  float last = uPalette == 1 ? 3.0 : 1.0;
  float index = clamp(floor(clamp(light, 0.0, 1.0) * last + threshold), 0.0, last);
  outColor = vec4(shade(index), 1.0);
}
