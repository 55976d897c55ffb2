// Light, colour and tone as a colourist sets them, in OKLab: x is the lightness, yz the colour.
uniform float uExposure, uContrast, uHighlights, uShadows, uWhites, uBlacks;
uniform float uTemperature, uTint, uVibrance, uSaturation;
// Hue, saturation and lightness of each band.
uniform vec3 uMixer[8];
// Lightness and key of white, then of black.
uniform vec4 uNeutrals;
uniform vec3 uShadowTone, uHighlightTone;
uniform float uToning, uBalance, uStrength;

vec3 toLinear(vec3 color) {
  return mix(pow((color + 0.055) / 1.055, vec3(2.4)), color / 12.92, lessThan(color, vec3(0.04045)));
}

vec3 toSrgb(vec3 linear) {
  vec3 color = clamp(linear, 0.0, 1.0);
  return mix(1.055 * pow(color, vec3(1.0 / 2.4)) - 0.055, 12.92 * color, lessThan(color, vec3(0.0031308)));
}

vec3 oklab(vec3 linear) {
  vec3 lms = vec3(
    dot(linear, vec3(0.4122214708, 0.5363325363, 0.0514459929)),
    dot(linear, vec3(0.2119034982, 0.6806995451, 0.1073969566)),
    dot(linear, vec3(0.0883024619, 0.2817188376, 0.6299787005))
  );
  vec3 root = sign(lms) * pow(abs(lms), vec3(1.0 / 3.0));
  return vec3(
    dot(root, vec3(0.2104542553, 0.7936177850, -0.0040720468)),
    dot(root, vec3(1.9779984951, -2.4285922050, 0.4505937099)),
    dot(root, vec3(0.0259040371, 0.7827717662, -0.8086757660))
  );
}

vec3 linearFromOklab(vec3 lab) {
  vec3 root = vec3(
    dot(lab, vec3(1.0, 0.3963377774, 0.2158037573)),
    dot(lab, vec3(1.0, -0.1055613458, -0.0638541728)),
    dot(lab, vec3(1.0, -0.0894841775, -1.2914855480))
  );
  vec3 lms = root * root * root;
  return vec3(
    dot(lms, vec3(4.0767416621, -3.3077115913, 0.2309699292)),
    dot(lms, vec3(-1.2684380046, 2.6097574011, -0.3413193965)),
    dot(lms, vec3(-0.0041960863, -0.7034186147, 1.7076147010))
  );
}

// How much a pixel belongs to white and to black. Measured on the source, so that no setting changes what they pick.
vec2 neutralWeights(vec3 lab) {
  float grey = 1.0 - smoothstep(0.02, 0.07, length(lab.yz));
  return grey * vec2(smoothstep(0.62, 0.9, lab.x), 1.0 - smoothstep(0.15, 0.4, lab.x));
}

vec3 whiteBalance(vec3 linear) {
  vec3 gains = exp(vec3(0.3 * uTemperature, -0.25 * uTint, -0.3 * uTemperature) / 100.0);
  return linear * gains / dot(gains, vec3(0.2126, 0.7152, 0.0722));
}

float tone(float l) {
  float contrast = uContrast / 100.0;
  l = contrast >= 0.0 ? mix(l, l * l * (3.0 - 2.0 * l), contrast) : mix(l, 0.5, -0.5 * contrast);
  l += uHighlights / 100.0 * 0.25 * smoothstep(0.45, 1.0, l);
  l += uShadows / 100.0 * 0.25 * (1.0 - smoothstep(0.0, 0.55, l));
  l += uWhites / 100.0 * 0.12 * smoothstep(0.65, 1.0, l);
  l += uBlacks / 100.0 * 0.12 * (1.0 - smoothstep(0.0, 0.35, l));
  return clamp(l, 0.0, 1.0);
}

// A hue lies between the centres of two bands and belongs to each the more, the nearer it is.
vec3 bandShift(float hue) {
  vec3 shift = vec3(0.0);
  for (int i = 0; i < 8; i++) {
    float distance = mod(hue - BAND_HUES[i] + 540.0, 360.0) - 180.0;
    float toNext = mod(BAND_HUES[(i + 1) % 8] - BAND_HUES[i], 360.0);
    float toPrevious = mod(BAND_HUES[i] - BAND_HUES[(i + 7) % 8], 360.0);
    shift += uMixer[i] / 100.0 * max(0.0, 1.0 - abs(distance) / (distance >= 0.0 ? toNext : toPrevious));
  }
  return shift;
}

vec3 mixColours(vec3 lab) {
  float chroma = length(lab.yz);
  // A grey has no hue.
  if (chroma < 0.00001) return lab;
  vec3 shift = bandShift(mod(degrees(atan(lab.z, lab.y)), 360.0)) * smoothstep(0.015, 0.06, chroma);
  float turn = radians(shift.x * 30.0);
  vec2 turned = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * lab.yz;
  return vec3(clamp(lab.x + shift.z * 0.15, 0.0, 1.0), turned * max(0.0, 1.0 + shift.y));
}

float neutralLightness(float l, vec2 weights) {
  float white = uNeutrals.x / 100.0 * weights.x;
  l += white >= 0.0 ? (1.0 - l) * white : l * white * 0.4;
  float black = uNeutrals.z / 100.0 * weights.y;
  l += black <= 0.0 ? l * black : (1.0 - l) * black * 0.4;
  return clamp(l, 0.0, 1.0);
}

// Only the hue of a toning colour counts; a grey has none.
vec2 toneDirection(vec3 color) {
  vec2 ab = oklab(toLinear(color)).yz;
  float chroma = length(ab);
  return ab / max(chroma, 0.00001) * smoothstep(0.0, 0.03, chroma);
}

vec2 splitTone(float l) {
  float pivot = 0.5 + uBalance / 100.0 * 0.25;
  float shadows = 1.0 - smoothstep(pivot - 0.3, pivot, l);
  float highlights = smoothstep(pivot, pivot + 0.3, l);
  return uToning * 0.08 * (shadows * toneDirection(uShadowTone) + highlights * toneDirection(uHighlightTone));
}

// Vibrance spares the colours that are strong already.
vec2 applySaturation(vec2 ab) {
  float vibrance = 1.0 + uVibrance / 100.0 * (1.0 - smoothstep(0.0, 0.2, length(ab)));
  return ab * max(0.0, vibrance * (1.0 + uSaturation / 100.0));
}

void main() {
  vec4 source = texture(uImage, vUv);
  if (source.a > 0.0) source.rgb = min(source.rgb / source.a, 1.0);
  vec3 linear = max(toLinear(source.rgb), 0.0);
  vec2 neutral = neutralWeights(oklab(linear));

  vec3 lab = oklab(whiteBalance(linear * exp2(uExposure)));
  lab.x = tone(lab.x);
  lab = mixColours(lab);
  lab.x = neutralLightness(lab.x, neutral);
  lab.yz += splitTone(lab.x);
  lab.yz = applySaturation(lab.yz);

  vec2 kept = 1.0 - neutral * uNeutrals.yw / 100.0;
  vec3 graded = toSrgb(linearFromOklab(lab));
  outColor = vec4(mix(source.rgb, graded, uStrength), source.a * mix(1.0, kept.x * kept.y, uStrength));
}
