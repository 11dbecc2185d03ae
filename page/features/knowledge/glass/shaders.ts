/**
 * Computes the glass picture for each pixel. The vertex shader passes on the quad's corners and
 * maps them from -1..1 to 0..1, so (-1, -1) becomes (0, 0) at the bottom left. The fragment shader
 * first shifts the point around the pointer, then bends it through layered noise, mixes the three
 * colours by the result and finally derives the opacity, which is capped at 0.92. Time enters only
 * multiplied by `u_speed`, so at 0 the liquid stands still. Uniforms are set by name from the
 * program code, so a renamed one must change there as well.
 */
export const VERTEX_SHADER = /* glsl */ `
attribute vec2 a_position;
varying vec2 v_uv;

void main() {
  v_uv = a_position * 0.5 + 0.5;
  gl_Position = vec4(a_position, 0.0, 1.0);
}`;

/** A slow liquid, clear at the left edge and dense towards the right, that bulges away from the pointer. */
export const FRAGMENT_SHADER = /* glsl */ `
precision highp float;

varying vec2 v_uv;
uniform vec2 u_resolution, u_mouse, u_mouseVelocity;
uniform float u_mouseMix, u_time, u_speed, u_intensity, u_pointer, u_seed, u_surfaceOpacity;
uniform vec3 u_colorA, u_colorB, u_colorC;

float random(vec2 cell) {
  vec3 mixed = fract(cell.xyx * 0.1031);
  mixed += dot(mixed, mixed.yzx + 33.33);
  return fract((mixed.x + mixed.y) * mixed.z);
}

float noise(vec2 point) {
  vec2 cell = floor(point);
  vec2 blend = smoothstep(0.0, 1.0, fract(point));
  float below = mix(random(cell), random(cell + vec2(1.0, 0.0)), blend.x);
  float above = mix(random(cell + vec2(0.0, 1.0)), random(cell + 1.0), blend.x);
  return mix(below, above, blend.y);
}

float fractal(vec2 point) {
  float sum = 0.0;
  float amplitude = 0.53;
  for (int octave = 0; octave < 5; octave++) {
    sum += amplitude * noise(point);
    point = mat2(0.8, 0.6, -0.6, 0.8) * point * 2.02 + vec2(17.13, 9.27);
    amplitude *= 0.49;
  }
  return sum;
}

float disc(vec2 point, vec2 centre, float radius, float edge) {
  return 1.0 - smoothstep(radius - edge, radius + edge, distance(point, centre));
}

void main() {
  float aspect = u_resolution.x / max(u_resolution.y, 1.0);
  vec2 stretch = vec2(aspect, 1.0);
  vec2 point = (v_uv - 0.5) * stretch;

  vec2 fromPointer = point - (u_mouse - 0.5) * stretch;
  float lens = exp(-7.2 * dot(fromPointer, fromPointer)) * u_mouseMix * u_pointer;
  vec2 away = fromPointer / max(length(fromPointer), 0.035);
  point += lens * (0.115 * away + 0.045 * (u_mouseVelocity.x - u_mouseVelocity.y) * vec2(-away.y, away.x));

  float t = u_time * u_speed;
  vec2 shift = vec2(1.713, 0.937) * u_seed;
  float warpX = fractal(point * 1.22 + shift + t * vec2(0.07, -0.04));
  float warpY = fractal(point * 1.54 - shift + 0.82 * warpX + t * vec2(-0.05, 0.06));
  vec2 warped = point + (vec2(warpX, warpY) - 0.5) * 0.58 * u_intensity;
  float broad = fractal(warped * 1.12 + shift + t * vec2(0.04, 0.03));
  float detail = fractal(warped * 2.18 - shift + 0.95 * broad + t * vec2(-0.08, 0.04));

  float ribbon = 0.5 + 0.5 * sin(warped.x * 3.2 + warped.y * 4.1 + detail * 4.6 + t * 0.24 + u_seed);
  vec3 colour = mix(u_colorA, u_colorB, smoothstep(0.16, 0.88, 0.39 * ribbon + 0.61 * broad));
  float band = 0.5 + 0.5 * sin(warped.y * 4.4 - warped.x * 1.7 - t * 0.15 + u_seed * 2.0);
  colour = mix(colour, u_colorC, 0.74 * smoothstep(0.43, 0.84, 0.69 * detail + 0.31 * band));

  vec2 upper = vec2(0.23 * aspect, 0.0) + 0.08 * vec2(sin(t * 0.21 + u_seed), cos(t * 0.17 + u_seed));
  vec2 lower = vec2(0.39 * aspect, -0.24) + 0.07 * vec2(cos(t * 0.14 - u_seed), sin(t * 0.19 - u_seed));
  float haze = min(0.72 * disc(point, upper, 0.52, 0.38) + 0.58 * disc(point, lower, 0.43, 0.34), 1.0);

  float waver = (broad - 0.5) * 0.27 + 0.07 * sin(v_uv.y * 4.2 + t * 0.18);
  float reveal = clamp(smoothstep(0.055, 0.735, v_uv.x + waver) * mix(0.7, 1.0, haze) * u_intensity, 0.0, 1.0);

  float specular = pow(max(1.0 - abs(detail - 0.52) * 2.6, 0.0), 5.0) * reveal;
  float caustic = pow(0.5 + 0.5 * sin((warped.x - warped.y) * 9.0 + detail * 11.0 - t * 0.3), 7.0) * reveal;
  colour = mix(colour, vec3(0.34, 1.0, 0.9), 0.18 * specular + 0.09 * caustic);
  colour *= mix(0.78, 1.03, haze) * mix(1.0, 0.7, 0.34 * u_surfaceOpacity);

  float filaments = smoothstep(0.48, 0.86, detail) * reveal;
  float density = clamp(reveal * (0.36 + 0.48 * haze) + 0.22 * filaments + 0.28 * lens, 0.0, 1.0);
  float opacity = 0.035 * haze + density * (0.24 + 0.5 * u_intensity + 0.14 * u_surfaceOpacity) + 0.08 * specular;
  gl_FragColor = vec4(pow(colour, vec3(0.94)), clamp(opacity, 0.0, 0.92));
}`;
