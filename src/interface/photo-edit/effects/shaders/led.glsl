// The picture on a board of diodes.
uniform int uShape;
uniform float uDiode, uFill, uBrightness, uGlow;
uniform vec3 uBackground;

void main() {
  vec2 px = vUv * uSize;
  float size = max(uDiode * unit(), 2.0);
  vec2 cell = floor(px / size);
  vec2 offset = fract(px / size) - 0.5;
  vec3 diode = clamp(pow(fetchRgb((cell + 0.5) * size), vec3(0.85)) * uBrightness, 0.0, 1.0);

  float distance = uShape == 1 ? max(abs(offset.x), abs(offset.y)) : length(offset);
  float radius = uFill * 0.5;
  // About one pixel, so that diodes are crisp at every size.
  float edge = 1.0 / size;
  float lit = 1.0 - smoothstep(radius - edge, radius, distance);
  float glow = exp(-7.0 * dot(offset, offset)) * uGlow;
  outColor = vec4(mix(uBackground, diode, clamp(lit + 0.5 * glow, 0.0, 1.0)), 1.0);
}
