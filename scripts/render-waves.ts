// Draws the start page's moving sea anew: `npx tsx scripts/render-waves.ts` (needs Chromium and ffmpeg; a few minutes).
// The film loops without a seam, for every wave passes a whole number of times in its length.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'

/**
 * Times `scale`, both sizes must stay whole (1920 by 1080), for the shader writes ".0" behind the
 * height; yuv420p needs the film's own sizes even.
 */
const width = 1280
const height = 720
/** Drawn finer and scaled down, for smooth crests. */
const scale = 1.5
const framesPerSecond = 24
const seconds = 6

/**
 * `x` and `z` are the wave vector in radians per metre, `turns` the whole passes in the film,
 * `phase` an angle in radians.
 */
interface Wave {
  x: number
  z: number
  turns: number
  amplitude: number
  phase: number
}

// A spectrum of swell and chop; a fixed seed, so that the same sea comes out each time.
let seed = 7
/**
 * A Lehmer generator: results lie strictly between 0 and 1. Each wave draws three numbers in turn,
 * so an added or moved call changes the sea from there on.
 */
function random() {
  seed = (seed * 16807) % 2147483647
  return seed / 2147483647
}
/**
 * Longest first, from about 34 m down to 0.4 m. The shader counts on this order: heights take the
 * first nine waves, and the sum for the slope stops at the first wave too fine to see.
 */
const waves: Wave[] = Array.from({ length: 44 }, (_, index) => {
  const length = 38 * 0.9 ** index * (0.9 + 0.2 * random())
  const k = (2 * Math.PI) / length
  // Zero points straight away from the viewer. The spread around 0.55 grows from ±0.35 for the
  // longest wave to about ±1.32 for the shortest, so that chop crosses the swell.
  const direction = 0.55 + (random() - 0.5) * (0.7 + index * 0.045)
  // Deep water: the angular speed is the root of g·k. Slowed down a little: the page is calm.
  const turns = Math.max(1, Math.round((0.8 * Math.sqrt(9.81 * k) * seconds) / (2 * Math.PI)))
  // Amplitude times k, rising from 0.042 to 0.054 at the thirteenth wave. The first nine
  // amplitudes then add up to less than 1.9, within the levels 2.2 and -2.2 between which the
  // shader looks for water.
  const steepness = 0.042 + 0.012 * Math.min(1, index / 12)
  return {
    x: k * Math.sin(direction),
    z: -k * Math.cos(direction),
    turns,
    amplitude: steepness / k,
    phase: random() * 2 * Math.PI,
  }
})
/**
 * GLSL ES turns no integer into a float by itself, so even a whole number must keep its decimal
 * point in the array of phases.
 */
const float = (value: number) => value.toFixed(5)
const table = waves.map(w => `vec4(${[w.x, w.z, w.turns, w.amplitude].map(float).join(',')})`).join(',\n')
const phases = waves.map(w => float(w.phase)).join(',')

/**
 * Each pixel sends a ray from a height of 5.5. It is followed in 18 steps between the levels 2.2
 * and -2.2 until it dips below the waves; six halvings then narrow the hit to 1/64 of a step. The
 * slope there decides how much sky the water reflects, and distance fades it into the horizon.
 */
const shader = `#version 300 es
precision highp float;
uniform float time; // 0 to 1 over the film
out vec4 color;
const int count = ${waves.length};
const vec4 waves[count] = vec4[count](${table});
const float phases[count] = float[count](${phases});

float angleOf(int i, vec2 p) {
  return dot(waves[i].xy, p) - 6.2831853 * waves[i].z * time + phases[i];
}
float heightAt(vec2 p) {
  float h = 0.0;
  for (int i = 0; i < 9; i++) h += waves[i].w * sin(angleOf(i, p));
  return h;
}
// What is finer than a pixel is left out, or the distance would flicker.
vec3 normalAt(vec2 p, float footprint) {
  vec2 slope = vec2(0.0);
  // The long waves drag the short ones along; without it their crossing shows as a grid.
  vec2 drag = vec2(0.0);
  for (int i = 2; i < 12; i++) drag += normalize(waves[i].xy).yx * waves[i].w * 2.6 * cos(angleOf(i, p) + float(i));
  for (int i = 0; i < count; i++) {
    float k = length(waves[i].xy);
    float seen = exp(-pow(k * footprint * 0.55, 2.0));
    if (seen < 0.01) break;
    float a = angleOf(i, i < 9 ? p : p + drag);
    slope += waves[i].xy * waves[i].w * seen * (cos(a) + 0.22 * cos(2.0 * a));
  }
  return normalize(vec3(-slope.x, 1.0, -slope.y));
}
vec3 sky(vec3 d) {
  float up = max(d.y, 0.0);
  vec3 c = mix(vec3(0.66, 0.72, 0.72), vec3(0.27, 0.45, 0.57), pow(up, 0.42));
  c = mix(c, vec3(0.10, 0.26, 0.40), pow(up, 0.9));
  vec3 sun = normalize(vec3(0.42, 0.10, -1.0));
  float s = max(dot(d, sun), 0.0);
  return c + vec3(1.0, 0.80, 0.58) * (0.16 * pow(s, 6.0) + 0.16 * pow(s, 40.0));
}
void main() {
  vec2 uv = gl_FragCoord.xy / ${height * scale}.0 - vec2(${(width / height / 2).toFixed(5)}, 0.5);
  vec3 d = normalize(vec3(uv, -1.25));
  float down = 0.15;
  d = vec3(d.x, d.y * cos(down) + d.z * sin(down), d.z * cos(down) - d.y * sin(down));
  vec3 eye = vec3(0.0, 5.5, 0.0);
  vec3 horizon = sky(normalize(vec3(d.x, 0.02, d.z)));
  if (d.y > -0.002) { color = vec4(pow(sky(d), vec3(1.05)), 1.0); return; }
  float near = max((eye.y - 2.2) / -d.y, 0.0);
  float far = (eye.y + 2.2) / -d.y;
  float t = near;
  float last = near;
  float stepLength = (far - near) / 18.0;
  for (int i = 0; i < 18; i++) {
    vec3 p = eye + d * t;
    if (p.y < heightAt(p.xz)) break;
    last = t;
    t += stepLength;
  }
  for (int i = 0; i < 6; i++) {
    float middle = 0.5 * (last + t);
    vec3 p = eye + d * middle;
    if (p.y < heightAt(p.xz)) t = middle; else last = middle;
  }
  vec3 p = eye + d * t;
  float footprint = t / ${height}.0 / 1.25 / max(-d.y, 0.04) * 0.6;
  vec3 n = normalAt(p.xz, footprint);
  vec3 r = reflect(d, n);
  r.y = sqrt(r.y * r.y + 0.012);
  float facing = dot(n, -d);
  facing = 0.5 * (facing + sqrt(facing * facing + 0.09));
  float fresnel = 0.02 + 0.98 * pow(1.0 - min(facing, 1.0), 5.0);
  vec3 deep = vec3(0.012, 0.085, 0.125);
  vec3 crest = vec3(0.03, 0.30, 0.33);
  float lift = smoothstep(-1.2, 2.0, p.y);
  vec3 water = mix(deep, crest, lift * (0.25 + 0.75 * max(0.0, dot(n.xz, normalize(vec2(-0.3, 1.0))) * 1.4)));
  vec3 c = mix(water, sky(normalize(r)), fresnel * 0.85);
  c = mix(c, horizon, 1.0 - exp(-t * 0.0028));
  color = vec4(pow(c, vec3(0.92)), 1.0);
}`

const page = `<canvas width="${width * scale}" height="${height * scale}"></canvas>`

/**
 * Playwright sends this function's source to the page, so it can use nothing of this module: the
 * shader comes as an argument. The program stays current in the canvas's context, where `draw`
 * finds it.
 */
function prepare(source: string) {
  const gl = document.querySelector('canvas')!.getContext('webgl2', { preserveDrawingBuffer: true })!
  const program = gl.createProgram()
  // One triangle with the corners (-1,-1), (3,-1) and (-1,3) covers the whole canvas without a
  // buffer.
  const vertex = '#version 300 es\nvoid main(){gl_Position=vec4(vec2(gl_VertexID==1?3:-1,gl_VertexID==2?3:-1),0,1);}'
  for (const [type, text] of [
    [gl.VERTEX_SHADER, vertex],
    [gl.FRAGMENT_SHADER, source],
  ] as const) {
    const shader = gl.createShader(type)!
    gl.shaderSource(shader, text)
    gl.compileShader(shader)
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) throw new Error(gl.getShaderInfoLog(shader) ?? 'shader')
    gl.attachShader(program, shader)
  }
  gl.linkProgram(program)
  gl.useProgram(program)
}

function draw(time: number) {
  const canvas = document.querySelector('canvas')!
  const gl = canvas.getContext('webgl2')!
  gl.uniform1f(gl.getUniformLocation(gl.getParameter(gl.CURRENT_PROGRAM) as WebGLProgram, 'time'), time)
  gl.drawArrays(gl.TRIANGLES, 0, 3)
  // Cuts off "data:image/png;base64,", which has 22 characters.
  return canvas.toDataURL('image/png').slice(22)
}

const frames = mkdtempSync(join(tmpdir(), 'waves-'))
const browser = await chromium.launch({
  executablePath: '/usr/bin/chromium',
  args: ['--no-sandbox', '--use-angle=swiftshader', '--enable-unsafe-swiftshader'],
})
try {
  const tab = await browser.newPage()
  await tab.setContent(page)
  await tab.evaluate(prepare, shader)
  const total = framesPerSecond * seconds
  // Time runs from 0 to 143/144, for 1 would repeat the first picture at the seam.
  for (let frame = 0; frame < total; frame++) {
    const png = await tab.evaluate(draw, frame / total)
    if (frame % 24 === 0) console.log(`${frame} of ${total}`)
    writeFileSync(join(frames, `${String(frame).padStart(4, '0')}.png`), Buffer.from(png, 'base64'))
  }
  const ffmpeg = (...options: string[]) => execFileSync('ffmpeg', ['-y', '-loglevel', 'error', ...options])
  const scaling = ['-vf', `scale=${width}:${height}:flags=area`]
  const coding = '-c:v libx264 -preset veryslow -tune film -pix_fmt yuv420p -profile:v high'.split(' ')
  // At 1800 kbit/s six seconds take about 1.35 MB. With faststart the index comes first, so
  // playing can begin before all is loaded.
  const rate = '-b:v 1800k -maxrate 2400k -bufsize 4800k -movflags +faststart'.split(' ')
  const input = ['-framerate', String(framesPerSecond), '-i', join(frames, '%04d.png')]
  ffmpeg(...input, ...scaling, ...coding, ...rate, 'public/videos/waves.mp4')
  // The film's first frame, so that the still and the start of the film match.
  ffmpeg('-i', join(frames, '0000.png'), ...scaling, '-q:v', '4', 'public/videos/waves.jpg')
} finally {
  await browser.close()
  rmSync(frames, { recursive: true })
}
