import { sha256 } from "../../shared/sha256.ts";
import { practiceKey, startStandInGateway } from "./stand-in-gateway.ts";

/**
 * Runs a practice gateway beside the application of a checkout and returns its address. The address stays the same from
 * start to start, since a connected account belongs to the address of its gateway.
 */
export async function startPracticeGateway(checkout: string): Promise<string> {
  const port = 20_000 + (Number.parseInt(sha256(checkout).slice(0, 8), 16) % 10_000);
  try {
    await startStandInGateway({ port, pauseMs: 25 });
  } catch (error) {
    // An application of this checkout runs already: its gateway serves this start too.
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
  }
  console.log(`The settings name no gateway, so a practice gateway runs. Its key: ${practiceKey}`);
  return `http://127.0.0.1:${port}`;
}
