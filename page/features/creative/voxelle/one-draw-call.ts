import type { SparkRenderer } from "@sparkjsdev/spark";
import { BufferAttribute, BufferGeometry } from "three";

const CORNERS = "const vec3 CORNERS[4] = vec3[4](vec3(-1, -1, 0), vec3(1, -1, 0), vec3(1, 1, 0), vec3(-1, 1, 0));";
const TRIANGLES = [0, 1, 2, 0, 2, 3];

/**
 * Draws all splats as the triangles of one mesh instead of one instance each. A graphics card doesn't care, but without one
 * an instance costs as much as a whole drawing: a model of 40,000 splats then needs two seconds a frame instead of a tenth
 * of that.
 */
export function drawInOneCall(spark: SparkRenderer, splats: number): void {
  const indices = new Uint32Array(TRIANGLES.length * splats);
  for (let at = 0; at < indices.length; at++) {
    indices[at] = 4 * Math.floor(at / TRIANGLES.length) + TRIANGLES[at % TRIANGLES.length]!;
  }
  const geometry = new BufferGeometry();
  geometry.setIndex(new BufferAttribute(indices, 1));
  spark.geometry.dispose();
  spark.geometry = geometry;
  spark.material.vertexShader = spark.material.vertexShader
    .replaceAll("gl_InstanceID", "(gl_VertexID >> 2)")
    .replaceAll(/\bposition\b/g, "CORNERS[gl_VertexID & 3]")
    .replace("void main()", `${CORNERS}\nvoid main()`);

  const prepare = spark.onBeforeRender;
  spark.onBeforeRender = (...frame: Parameters<typeof prepare>) => {
    prepare.apply(spark, frame);
    geometry.setDrawRange(0, TRIANGLES.length * spark.activeSplats);
  };
}
