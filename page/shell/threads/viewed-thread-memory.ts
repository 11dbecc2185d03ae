// A restart or reload comes back to the thread that was being read.
import { readStoredValue, writeStoredValue } from "../../controls/stored-value.ts";

const key = "corvanta.viewedThread";

export const rememberViewedThread = (sessionId: string): void => void writeStoredValue(key, sessionId);

export const rememberedThread = (): string | null => readStoredValue(key);
