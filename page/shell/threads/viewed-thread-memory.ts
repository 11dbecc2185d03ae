// A restart or reload comes back to the thread that was being read.
import { viewedThreadKey } from "../../../shared/window/viewed-thread.ts";
import { readStoredValue, writeStoredValue } from "../../controls/stored-value.ts";

export const rememberViewedThread = (sessionId: string): void => void writeStoredValue(viewedThreadKey, sessionId);

export const rememberedThread = (): string | null => readStoredValue(viewedThreadKey);
