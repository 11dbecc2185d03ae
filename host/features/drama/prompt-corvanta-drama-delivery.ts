// Loaded when the first film is made.
export { exportPromptCorvantaDramaDelivery } from "./delivery/export-film.ts";
export { dramaOutputDimensions, isVerifiedDramaRender } from "./delivery/film-check.ts";
