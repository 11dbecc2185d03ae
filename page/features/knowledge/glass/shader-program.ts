/*
 * Sets up WebGL on a canvas and returns an object that draws one frame or frees everything.
 * Compiling, linking and the vertex setup happen once; after that `draw` only uploads uniforms and
 * paints two triangles, leaving the picture to the fragment shader. Each failure throws an error
 * whose message the renderer shows as its fallback reason. After `dispose` the object must not be
 * used again.
 */
import { words } from "../../../../shared/text/words.ts";
import { FRAGMENT_SHADER, VERTEX_SHADER } from "./shaders.ts";

/**
 * These names must match both the shader's declarations and the keys that the renderer passes to
 * `draw`.
 */
const UNIFORM_NAMES = words(`
  u_resolution u_mouse u_mouseVelocity u_mouseMix u_time u_speed u_intensity u_pointer u_seed u_surfaceOpacity
  u_colorA u_colorB u_colorC
`);

/** Two triangles that cover the canvas. */
const QUAD = new Float32Array([-1, -1, 1, -1, -1, 1, -1, 1, 1, -1, 1, 1]);

export interface GlassProgram {
  /** Takes each uniform as its one, two or three floats. */
  draw(uniforms: Record<string, number[]>): void;
  dispose(): void;
}

/** Throws with the reason if the canvas can't draw. */
export function createGlassProgram(canvas: HTMLCanvasElement): GlassProgram {
  // The shader writes colours that aren't multiplied by their opacity, so `premultipliedAlpha`
  // must stay false or the browser would blend them too brightly.
  const gl = canvas.getContext("webgl", {
    alpha: true,
    antialias: false,
    depth: false,
    stencil: false,
    premultipliedAlpha: false,
    preserveDrawingBuffer: false,
  });
  if (!gl) throw new Error("webgl-unavailable");
  const program = buildProgram(gl);
  const buffer = gl.createBuffer();
  if (!buffer) throw new Error("buffer-allocation-failed");

  const position = gl.getAttribLocation(program, "a_position");
  const locations = UNIFORM_NAMES.map((name) => [name, gl.getUniformLocation(program, name)] as const);
  // The context draws nothing else, so this state is set once.
  gl.useProgram(program);
  // Must come before `vertexAttribPointer`, which ties the attribute to the buffer bound at that
  // moment.
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  gl.bufferData(gl.ARRAY_BUFFER, QUAD, gl.STATIC_DRAW);
  gl.enableVertexAttribArray(position);
  gl.vertexAttribPointer(position, 2, gl.FLOAT, false, 0, 0);
  gl.clearColor(0, 0, 0, 0);

  return {
    draw(uniforms) {
      // Set for each frame because the renderer may have resized the canvas, which doesn't move
      // the viewport.
      gl.viewport(0, 0, canvas.width, canvas.height);
      gl.clear(gl.COLOR_BUFFER_BIT);
      for (const [name, location] of locations) {
        const floats = uniforms[name]!;
        // The array's length picks the call: `[seed]` goes to `uniform1fv`, a size to `uniform2fv`
        // and a colour to `uniform3fv`. It must fit the type declared in the shader.
        gl[`uniform${floats.length as 1 | 2 | 3}fv`](location, floats);
      }
      gl.drawArrays(gl.TRIANGLES, 0, 6);
    },
    dispose() {
      gl.deleteProgram(program);
      gl.deleteBuffer(buffer);
      // Frees the context now instead of at garbage collection, so it stops counting towards the
      // browser's limit.
      gl.getExtension("WEBGL_lose_context")?.loseContext();
    },
  };
}

function buildProgram(gl: WebGLRenderingContext): WebGLProgram {
  const shaders: WebGLShader[] = [];
  try {
    shaders.push(compileShader(gl, gl.VERTEX_SHADER, VERTEX_SHADER));
    shaders.push(compileShader(gl, gl.FRAGMENT_SHADER, FRAGMENT_SHADER));
    const program = gl.createProgram();
    if (!program) throw new Error("program-allocation-failed");
    for (const shader of shaders) gl.attachShader(program, shader);
    gl.linkProgram(program);
    if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program;
    const log = gl.getProgramInfoLog(program);
    gl.deleteProgram(program);
    throw new Error(log || "program-link-failed");
  } finally {
    // Runs on success too: an attached shader is only marked and lives until its program is
    // deleted, and after a failed compile the earlier shader isn't left behind.
    for (const shader of shaders) gl.deleteShader(shader);
  }
}

function compileShader(gl: WebGLRenderingContext, type: GLenum, source: string): WebGLShader {
  const shader = gl.createShader(type);
  if (!shader) throw new Error("shader-allocation-failed");
  gl.shaderSource(shader, source);
  gl.compileShader(shader);
  if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader;
  // The log must be read before the shader is deleted.
  const log = gl.getShaderInfoLog(shader);
  gl.deleteShader(shader);
  throw new Error(log || "shader-compilation-failed");
}
