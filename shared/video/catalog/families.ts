import type { MotionFamily } from "./family.ts";
import { camera } from "./styles/cinema/camera.ts";
import { impact } from "./styles/cinema/impact.ts";
import { rhythm } from "./styles/cinema/rhythm.ts";
import { wipes } from "./styles/cinema/wipes.ts";
import { charts } from "./styles/explain/charts.ts";
import { diagrams } from "./styles/explain/diagrams.ts";
import { inspection } from "./styles/explain/inspection.ts";
import { stateChange } from "./styles/explain/state-change.ts";
import { cards } from "./styles/layout/cards.ts";
import { depth } from "./styles/layout/depth.ts";
import { grid } from "./styles/layout/grid.ts";
import { productDemos } from "./styles/layout/product-demos.ts";
import { handmade } from "./styles/texture/handmade.ts";
import { light } from "./styles/texture/light.ts";
import { particles } from "./styles/texture/particles.ts";
import { signal } from "./styles/texture/signal.ts";
import { brand } from "./styles/type/brand.ts";
import { kineticType } from "./styles/type/kinetic-type.ts";
import { typing } from "./styles/type/typing.ts";
import { wordCycles } from "./styles/type/word-cycles.ts";

/** In the order of the gallery, where neighbours should look different. */
export const motionFamilies: readonly MotionFamily[] = [
  grid,
  camera,
  kineticType,
  charts,
  light,
  cards,
  impact,
  typing,
  wipes,
  diagrams,
  particles,
  depth,
  stateChange,
  wordCycles,
  handmade,
  inspection,
  rhythm,
  productDemos,
  signal,
  brand,
];
