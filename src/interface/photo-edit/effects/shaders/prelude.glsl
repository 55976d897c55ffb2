#version 300 es
precision highp float;

// Its colours are multiplied with their alpha.
uniform sampler2D uImage;
// Of the output, in pixels.
uniform vec2 uSize;
in vec2 vUv;
// This one's colour isn't.
out vec4 outColor;

// Transparent parts of a picture show as white paper.
vec3 fetchRgb(vec2 px) {
  vec4 color = texture(uImage, clamp(px / uSize, 0.0, 1.0));
  return color.rgb + 1.0 - color.a;
}

float lum(vec3 color) {
  return dot(color, vec3(0.299, 0.587, 0.114));
}

float hash(vec2 p) {
  return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.5453);
}

float longestSide() {
  return max(uSize.x, uSize.y);
}

// Lengths are given for a picture of 1000 pixels, so that a small preview looks like the large result.
float unit() {
  return longestSide() / 1000.0;
}
