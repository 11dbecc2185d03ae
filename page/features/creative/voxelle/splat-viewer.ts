// Loaded with the first model: the libraries behind it are larger than the rest of the page.
import { SparkRenderer, SplatMesh } from "@sparkjsdev/spark";
import { PerspectiveCamera, Scene, WebGLRenderer } from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { drawInOneCall } from "./one-draw-call.ts";

export interface SplatViewer {
  dispose(): void;
}

/** Splats that are fainter than this can't be seen. */
const LEAST_ALPHA = 1 / 255;

/** Shows the model at an address in the container. Resolves when all of it is there. */
export async function startSplatViewer(container: HTMLElement, address: string): Promise<SplatViewer> {
  const renderer = new WebGLRenderer({ alpha: true, antialias: false });
  const scene = new Scene();
  const camera = new PerspectiveCamera(50, 1, 0.01, 1_000);
  camera.up.set(0, -1, 0);
  camera.position.set(0, 2, -3);
  const controls = new OrbitControls(camera, renderer.domElement);
  controls.target.set(0, 0, 0);
  controls.update();

  let isDirty = true;
  let hasMoved = true;
  let isSorting = false;
  const markDirty = () => {
    isDirty = true;
  };
  const move = () => {
    hasMoved = true;
    markDirty();
  };
  const spark = new SparkRenderer({
    renderer,
    minAlpha: LEAST_ALPHA,
    enableLod: false,
    autoUpdate: false,
    onDirty: markDirty,
  });
  const model = new SplatMesh({ url: address, fileName: "model.ply" });
  scene.add(spark, model);
  controls.addEventListener("change", move);

  /** Runs beside the drawing, which meanwhile uses the last order. */
  async function sort(): Promise<void> {
    hasMoved = false;
    isSorting = true;
    await spark.update({ scene, camera });
    isSorting = false;
    markDirty();
  }

  function fit(): void {
    const { clientWidth, clientHeight } = container;
    if (clientWidth === 0 || clientHeight === 0) return;
    renderer.setPixelRatio(window.devicePixelRatio);
    renderer.setSize(clientWidth, clientHeight);
    camera.aspect = clientWidth / clientHeight;
    camera.updateProjectionMatrix();
    move();
  }

  /** Without a graphics card a frame keeps a whole core busy, also one in which nothing has moved. */
  function draw(): void {
    if (!isDirty || !container.checkVisibility()) return;
    isDirty = false;
    if (hasMoved && !isSorting) void sort();
    renderer.render(scene, camera);
  }

  const observer = new ResizeObserver(fit);
  function dispose(): void {
    observer.disconnect();
    renderer.setAnimationLoop(null);
    controls.dispose();
    model.dispose();
    spark.dispose();
    renderer.dispose();
    renderer.forceContextLoss();
    renderer.domElement.remove();
  }

  try {
    await model.initialized;
    drawInOneCall(spark, model.packedSplats?.numSplats ?? 0);
  } catch (error) {
    dispose();
    throw error;
  }
  container.append(renderer.domElement);
  observer.observe(container);
  renderer.setAnimationLoop(draw);
  return { dispose };
}
