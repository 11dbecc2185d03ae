export {
  getDramaGenerationLogPath,
  getPromptCorvantaDramaAuthoringLog,
  getPromptCorvantaDramaGenerationLog,
  listPromptCorvantaDramaGenerationLogs,
} from "./read-logs.ts";
export { recordDramaGenerationLog } from "./record-log.ts";
