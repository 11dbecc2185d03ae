import { TUTORIAL_MEDIA_ADDRESS } from "../../../../shared/drama/tutorial-sample.ts";

const ADDRESS = /^(https?|data|blob|corvanta-media):/;

export interface TutorialMedia {
  /** The address of a file of the sample; undefined until there is one. The first call asks for it. */
  address(file: string): string | undefined;
  /** Whether a file couldn't be found on this machine. */
  hasFailed(): boolean;
  /** A film that plays keeps its address, whatever arrives meanwhile. */
  hold(file: string, isPlaying: boolean): void;
}

/** Finds each file of the sample once, on this machine or else online, and tells when an address has come. */
export function findTutorialMedia(
  resolve: ((file: string) => Promise<string>) | undefined,
  changed: () => void,
): TutorialMedia {
  const found = new Map<string, string>();
  const asked = new Set<string>();
  const held = new Map<string, string | undefined>();
  let failed = false;

  async function ask(file: string): Promise<void> {
    asked.add(file);
    try {
      found.set(file, await resolve!(file));
    } catch (error) {
      console.warn("A file of the tutorial could not be found.", error);
      failed = true;
    }
    changed();
  }

  function newest(file: string): string | undefined {
    if (ADDRESS.test(file)) return file;
    if (resolve && !asked.has(file)) void ask(file);
    return found.get(file) ?? (TUTORIAL_MEDIA_ADDRESS ? TUTORIAL_MEDIA_ADDRESS + file : undefined);
  }

  return {
    address: (file) => (held.has(file) ? held.get(file) : newest(file)),
    hasFailed: () => failed,
    hold(file, isPlaying) {
      if (isPlaying) held.set(file, newest(file));
      else held.delete(file);
    },
  };
}
