/*
 * Sets up a real canvas on the page for tests, in front of a host that lives in memory. Saving and
 * refining both go to one store function, which replaces the host's project and answers with a
 * copy. A test reads or changes host.project to play the part of the server.
 */
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { createAssetImages } from "../asset-image.ts";
import { storedAs } from "./drama.fixture.ts";
import { InnerCanvas } from "./inner-canvas.ts";
import type { DramaProfessionalOptions } from "./options.ts";

const PICTURE = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='16' height='9'/>";

export const assetOf = (id: string, mimeType = "image/png"): DramaAssetRevision => ({
  ...{ id, assetId: id, revision: 1, kind: "subject", name: id, uri: `/${id}`, mimeType, createdAt: "" },
});

export interface TestCanvas {
  canvas: InnerCanvas;
  /** The project as the host has it. An operation of the test changes it and answers with a copy. */
  host: { project: DramaProjectDocument };
}

/** A canvas before a host that stores what it is sent. */
export function openTestCanvas(
  project: DramaProjectDocument,
  options: Partial<DramaProfessionalOptions> = {},
): TestCanvas {
  // Copied so that edits in the canvas cannot reach the host except through a save.
  const host = { project: structuredClone(project) };
  async function store(draft: DramaProjectDocument): Promise<DramaProjectDocument> {
    // Read before the project is replaced. Tasks and proposals are the host's own, so a draft that
    // has not heard of them does not remove them. Missing ones add no key at all.
    const { authoringTasks, authoringProposals } = host.project;
    const kept = { ...(authoringTasks && { authoringTasks }), ...(authoringProposals && { authoringProposals }) };
    host.project = storedAs(draft, kept);
    return structuredClone(host.project);
  }
  const container = Object.assign(document.createElement("div"), { className: "drama-studio" });
  container.style.cssText = "display: flex; height: 700px";
  document.body.append(container);
  // The options of the test come last and so replace these defaults.
  const canvas = new InnerCanvas({
    container,
    projects: [project],
    project,
    images: createAssetImages(async () => PICTURE),
    onSave: store,
    onRefine: store,
    onCreateProject: async () => structuredClone(project),
    ...options,
  });
  return { canvas, host };
}
