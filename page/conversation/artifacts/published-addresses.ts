// Where the pages and projects on the cards were published the last time.
import { renderPlace } from "../../shell/render.ts";
import { inViewedWorkspace } from "./open-artifact.ts";

/** By the card's file; null until the host has answered, and for what was never published. */
const addresses = new Map<string, string | null>();
const unread: string[] = [];

export const publishedAddresses = (): string[] => [...addresses.values()].filter((address) => address !== null);

/** The host is asked for all cards of a render together, and the conversation drawn again with its answer. */
export function publishedAddressOf(artifactPath: string): string | null {
  const path = inViewedWorkspace(artifactPath);
  if (!addresses.has(path)) {
    addresses.set(path, null);
    if (unread.push(path) === 1) queueMicrotask(() => readPublishedAddresses(unread.splice(0)));
  }
  return addresses.get(path) ?? null;
}

export async function readPublishedAddresses(paths: string[] = [...addresses.keys()]): Promise<void> {
  if (paths.length === 0) return;
  const found = await corvantaApi.cfFindPublishedAddresses(paths).catch(() => []);
  for (const [at, path] of paths.entries()) addresses.set(path, found[at] ?? null);
  if (found.some(Boolean)) renderPlace("conversation");
}
