// Loaded with the first model: the libraries behind it are larger than the rest of the page.
import { SparkRenderer, SplatMesh } from "@sparkjsdev/spark";
import { PerspectiveCamera, Scene, WebGLRenderer } from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";

export interface SplatViewer {
  dispose(): void;
}

/** Splats that are fainter than this can't be seen. */
const LEAST_ALPHA = 1 / 255;
/** After a movement the splats are sorted in a worker, and the last order has to be drawn too. */
const SETTLING_MS = 1_000;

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

  let drawUntil = 0;
  const keepDrawing = () => {
    drawUntil = performance.now() + SETTLING_MS;
  };
  const spark = new SparkRenderer({ renderer, minAlpha: LEAST_ALPHA, enableLod: false, onDirty: keepDrawing });
  const model = new SplatMesh({ url: address, fileName: "model.ply" });
  scene.add(spark, model);
  controls.addEventListener("change", keepDrawing);

  function fit(): void {
    const { clientWidth, clientHeight } = container;
    if (clientWidth === 0 || clientHeight === 0) return;
    renderer.setPixelRatio(window.devicePixelRatio);
    renderer.setSize(clientWidth, clientHeight);
    camera.aspect = clientWidth / clientHeight;
    camera.updateProjectionMatrix();
    keepDrawing();
  }

  /** Without a graphics card a frame keeps a whole core busy, also one in which nothing has moved. */
  function draw(): void {
    if (performance.now() < drawUntil && container.checkVisibility()) renderer.render(scene, camera);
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
  } catch (error) {
    dispose();
    throw error;
  }
  container.append(renderer.domElement);
  observer.observe(container);
  renderer.setAnimationLoop(draw);
  return { dispose };
}
