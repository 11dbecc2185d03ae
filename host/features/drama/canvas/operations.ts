export { cancelPromptCorvantaDramaCanvasNode } from "./cancel-node.ts";
export { attachRecoveredDramaCanvasImage } from "./finish-node.ts";
export { generatePromptCorvantaDramaCanvasNode } from "./generate-node.ts";
export { importPromptCorvantaDramaCanvasAsset, importPromptCorvantaDramaGeneratedAsset } from "./import-images.ts";
export { savePromptCorvantaDramaCanvas } from "./save-canvas.ts";
