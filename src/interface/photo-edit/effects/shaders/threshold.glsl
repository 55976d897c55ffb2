// Ink on paper, or on nothing.
uniform int uBackground, uInvert;
uniform vec3 uInk, uPaper;
uniform float uLevel, uDetail, uSoftness;

float ringLum(vec2 px, float radius) {
  float sum = 0.0;
  for (int i = 0; i < 8; i++) {
    float angle = radians((float(i) + 0.5) / 8.0 * 360.0);
    sum += lum(fetchRgb(px + radius * vec2(cos(angle), sin(angle))));
  }
  return sum / 8.0;
}

void main() {
  vec2 px = vUv * uSize;
  float light = lum(fetchRgb(px));
  if (uDetail > 0.0) {
    // The tight ring catches fine strokes, the wide one the edges of whole shapes.
    float radius = max(1.5 * unit(), 1.0);
    float around = (ringLum(px, radius) + ringLum(px, 3.0 * radius)) / 2.0;
    // An even area is a little lighter than the default level: there it stays paper.
    light = mix(light, 0.58 + 2.5 * (light - around), uDetail);
  }
  if (uInvert == 1) light = 1.0 - light;
  // Without any softness the cut would flicker.
  float soft = max(uSoftness * 0.5, 0.004);
  float ink = 1.0 - smoothstep(uLevel - soft, uLevel + soft, light);
  outColor = uBackground == 1 ? vec4(uInk, ink) : vec4(mix(uPaper, uInk, ink), 1.0);
}
