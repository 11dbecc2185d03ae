import type { CorvantaApi } from "../../../bridge/bridge-api.ts";

/** What the drama screens ask of the host. Files are read and shown through the services of the page. */
export type DramaHostCalls = Pick<
  CorvantaApi,
  Extract<keyof CorvantaApi, `${string}PromptCorvantaDrama${string}`> | "savePromptCorvantaVideo"
>;
