// Features that change a session without an agent turn show what they did as observations; an adapter for each turns
// one into the step that the session's timeline takes.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import {
  adaptImageToUiLifecycle,
  adaptVideoCorvantaSettlementLifecycle,
  type ImageToUiObservation,
  type VideoSettlementObservation,
} from "./job-results.ts";
import type { SpecialRouteEvent } from "./lifecycle-event.ts";
import {
  adaptPromptCorvantaImageLifecycle,
  adaptPromptCorvantaVideoLifecycle,
  type PromptImageObservation,
  type PromptVideoObservation,
} from "./prompt-studio.ts";
import { adaptFigmaImageLifecycle, adaptImageGenLifecycle, adaptSpriteAnimateLifecycle } from "./settled-images.ts";

/** What each route has to show. */
export interface SpecialRouteObservations {
  image_gen: ApprovalRequest;
  prompt_corvanta_image: PromptImageObservation;
  prompt_corvanta_video: PromptVideoObservation;
  figma_image: undefined;
  image_to_ui: ImageToUiObservation;
  video_corvanta_settlement: VideoSettlementObservation;
  sprite_animate: undefined;
}

export type SpecialRouteId = keyof SpecialRouteObservations;

interface SpecialRouteAdapter<Observation> {
  /** Whether the host applies what it passively observes, or only what follows from an approval. */
  ownership: "passive" | "approval";
  observe: (session: Session, observation: Observation) => SpecialRouteEvent | null;
}

export const specialRouteLifecycleAdapters: {
  readonly [Route in SpecialRouteId]: SpecialRouteAdapter<SpecialRouteObservations[Route]>;
} = {
  image_gen: {
    ownership: "approval",
    observe: (session, approval) => adaptImageGenLifecycle(approval, session),
  },
  prompt_corvanta_image: { ownership: "passive", observe: adaptPromptCorvantaImageLifecycle },
  prompt_corvanta_video: { ownership: "passive", observe: adaptPromptCorvantaVideoLifecycle },
  figma_image: { ownership: "passive", observe: adaptFigmaImageLifecycle },
  image_to_ui: { ownership: "passive", observe: adaptImageToUiLifecycle },
  video_corvanta_settlement: { ownership: "passive", observe: adaptVideoCorvantaSettlementLifecycle },
  sprite_animate: { ownership: "passive", observe: adaptSpriteAnimateLifecycle },
};

/** The event of an observation, or null when it does not fit the session or the session has its step already. */
export function adaptSpecialRouteLifecycle<Route extends SpecialRouteId>(
  routeId: Route,
  session: Session,
  observation: SpecialRouteObservations[Route],
): SpecialRouteEvent | null {
  const event = specialRouteLifecycleAdapters[routeId].observe(session, observation);
  const isKnown = session.runtimeSteps?.some((step) => step.id === event?.step.id);
  return isKnown ? null : event;
}
