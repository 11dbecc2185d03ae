export {
  assertVelmoraMediaCreation,
  currentVelmoraOwner,
  getPromptCorvantaMediaCatalog,
  velmoraExecutionContext,
} from "./execution-context.ts";
export { velmoraMediaFailure } from "./failure-texts.ts";
export { saveVelmoraGallery, velmoraTaskSession } from "./gallery-session.ts";
export { getPromptCorvantaMediaTasks } from "./media-tasks.ts";
export { recoverVelmoraMediaBilling } from "./recover-billing.ts";
export { recoverPendingVelmoraImages, recoverPromptCorvantaImageTask } from "./recover-images.ts";
export {
  readPromptCorvantaMediaSessions,
  velmoraMediaSessionOwned,
  velmoraMediaTargetOwners,
} from "./session-ownership.ts";
