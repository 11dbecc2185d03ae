import type { ScreenCapture } from "../../../desktop/desktop-runtime.ts";

/** Lets a meeting record the first screen with the system's sound, without the system's picker. */
export function answerScreenCapture(capture: ScreenCapture, writeDebugLog: (message: string) => void): void {
  capture.answerRequests(async () => {
    try {
      const [screen] = await capture.listScreens();
      if (!screen) writeDebugLog("Meeting loopback: no screen source available");
      return screen;
    } catch (error) {
      writeDebugLog(`Meeting loopback source lookup failed: ${error}`);
      return undefined;
    }
  });
}
