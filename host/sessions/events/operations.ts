export {
  emitImageToUiTaskEvent,
  observeImageGenLifecycle,
  observeSpecialRouteLifecycle,
} from "./lifecycle-observations.ts";
export { emitImageGalleryDelta, emitInterruption } from "./page-notices.ts";
export { pushRuntimeEvent } from "./runtime-event-stamper.ts";
export {
  pushRuntimeStep,
  pushRuntimeStepWithId,
  pushToolActionStep,
  recordRuntimeStep,
} from "./steps/record-runtime-step.ts";
export { emitAssistantDelta } from "./streams/assistant-delta.ts";
export {
  associateAssistantStreamMessage,
  logAssistantMessages,
  replaceOrdinaryAssistantTimelineFinal,
} from "./streams/final-message.ts";
export { emitToolArgsDelta } from "./streams/tool-args-delta.ts";
export { emitChainEvent } from "./task-chain-events.ts";
