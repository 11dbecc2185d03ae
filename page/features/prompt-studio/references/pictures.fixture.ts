/*
 * Builds image studios for tests of the references, with a host that answers uploads from memory.
 * A test's api methods are laid over these answers and its options over those of the studio, so a
 * test names only what it changes. The pictures' state is then merged into the same object,
 * because the code under test reads and writes both as one studio.
 */
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { createTestImageStudio } from "../revision/image-studio.fixture.ts";
import type { ImageStudioOptions } from "../studio/image-studio.ts";
import type { ImageTask, ReferenceImage } from "../tasks/image-task.ts";
import { createImagePicturesState } from "./pictures-state.ts";
import { createReferenceImage } from "./reference-image.ts";

interface TestPictures {
  tasks?: Partial<ImageTask>[];
  api?: Partial<CorvantaApi>;
  options?: Partial<ImageStudioOptions>;
}

/** A studio whose host writes each upload under its own name. */
export function createPicturesStudio({ tasks, api, options }: TestPictures = {}) {
  const files: Partial<CorvantaApi> = {
    getPathForFile: async () => "",
    async materializeComposerAttachments(uploads) {
      return uploads.map(({ name, mimeType }) => ({
        id: name,
        name,
        path: `/uploads/${name}`,
        kind: "image",
        source: "picker",
        mimeType,
        size: 1,
        previewText: null,
      }));
    },
  };
  // The methods of the test are spread last, so that they replace the two above.
  const studio = createTestImageStudio(tasks, { api: { ...files, ...api } });
  Object.assign(studio.options, options);
  return Object.assign(studio, createImagePicturesState());
}

/**
 * `references(2)` gives the ids r0 and r1 with the paths /pictures/0.png and /pictures/1.png, so a
 * test can name an entry by its index.
 */
export const references = (count: number): ReferenceImage[] =>
  Array.from({ length: count }, (_, index) =>
    createReferenceImage(`/pictures/${index}.png`, { id: `r${index}`, dataUrl: "data:," }),
  );

export const referencesOf = ({ panelState }: { panelState: { creator: { referenceImages: ReferenceImage[] } } }) =>
  panelState.creator.referenceImages;
