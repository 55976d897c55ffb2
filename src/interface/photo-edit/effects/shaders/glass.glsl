// A picture behind reeded glass: every rib is a small lens that shifts what lies behind it.
uniform int uProfile;
uniform float uRibs, uRefraction, uZoom, uFrost, uSheen, uDispersion, uWave, uGrain, uAngle;
uniform vec2 uZone;

const int SAMPLES = 12;

// How steep the glass is across a rib, x from -1 to 1.
float ribSlope(float x) {
  if (uProfile == 1) return sign(x) * 2.0 * max(abs(x) - 0.55, 0.0) / 0.45;
  if (uProfile == 2) return sign(x) * 0.9;
  if (uProfile == 3) return sin(radians(180.0) * x);
  return x / sqrt(max(1.0 - 0.6 * x * x, 0.05));
}

// 1 where the glass lies, with a soft edge. An edge on the frame doesn't fade.
float glassAt(vec2 px, vec2 across, float hairline) {
  if (uZone.y <= uZone.x) return 0.0;
  float reach = dot(abs(across), uSize);
  float position = dot(px - uSize / 2.0, across) / reach + 0.5;
  float soft = 1.5 * hairline / reach;
  float from = uZone.x <= 0.0 ? -1.0 : uZone.x;
  float to = uZone.y >= 1.0 ? 2.0 : uZone.y;
  return smoothstep(from - soft, from + soft, position) * (1.0 - smoothstep(to - soft, to + soft, position));
}

vec3 behindRib(vec2 px, vec2 across, float shift, float frost) {
  vec2 split = across * shift * uDispersion * 0.3;
  vec3 sum = vec3(0.0);
  float weights = 0.0;
  // Samples far apart would show as as many pictures: there each pixel takes them from elsewhere, like matt glass.
  float gap = 2.0 * frost / float(SAMPLES) / unit();
  float scatter = (hash(floor(px) + 0.5) - 0.5) * smoothstep(1.5, 4.0, gap);
  for (int i = 0; i < SAMPLES; i++) {
    float k = (float(i) + 0.5 + scatter) / float(SAMPLES) * 2.0 - 1.0;
    float weight = exp(-2.0 * k * k);
    vec2 p = px + across * (shift + k * frost);
    sum += weight * vec3(fetchRgb(p + split).r, fetchRgb(p).g, fetchRgb(p - split).b);
    weights += weight;
  }
  return sum / weights;
}

void main() {
  vec2 px = vUv * uSize;
  float side = longestSide();
  float hairline = max(side / 1500.0, 0.75);
  float angle = radians(uAngle);
  vec2 across = vec2(cos(angle), sin(angle));
  vec2 along = vec2(-across.y, across.x);
  vec3 plain = fetchRgb(px);
  float inside = glassAt(px, across, hairline);
  if (inside == 0.0) {
    outColor = vec4(plain, 1.0);
    return;
  }

  float rib = side / uRibs;
  float sway = uWave * rib * 1.2 * sin(radians(360.0) * 2.5 * dot(px, along) / side);
  float u = fract((dot(px, across) + sway) / rib);
  float x = 2.0 * u - 1.0;
  float shift = -ribSlope(x) * uRefraction * rib * 0.5 - x * uZoom * rib * 0.5;
  vec3 color = behindRib(px, across, shift, uFrost * rib * 0.6);

  // Dark where two ribs meet, a thin light near one edge of each.
  float seam = exp(-pow(min(u, 1.0 - u) * rib / (1.2 * hairline), 2.0));
  float glint = exp(-pow(abs(u - 0.18) * rib / (2.5 * hairline), 2.0));
  color *= 1.0 - uSheen * 0.3 * seam;
  color += uSheen * (0.22 * glint + 0.06 * (0.5 - u));
  vec2 grain = floor(px / max(side / 1600.0, 1.0));
  color += (hash(grain) - 0.5) * uGrain * 0.25;
  outColor = vec4(clamp(mix(plain, color, inside), 0.0, 1.0), 1.0);
}
