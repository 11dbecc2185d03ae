export { exportQuickProduction, retryPromptCorvantaDramaQuickDelivery } from "./export.ts";
export { reconcileQuickProduction } from "./reconcile.ts";
export { startPromptCorvantaDramaQuickProduction } from "./start.ts";
