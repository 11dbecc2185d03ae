// The unsaved changes of a page outlast the window, as long as nobody else has changed its file.
import { forgetEdit, keepText, keptText } from "../../../controls/kept-edits.ts";
import type { PageEdits } from "./edits.ts";
import type { Studio } from "./studio.ts";

/** Other panels keep their texts in the same storage, which a few photos would fill. */
const mostPictures = 1_000_000;

interface KeptChanges {
  texts: [index: number, text: string][];
  pictures: [index: number, address: string][];
  prefersProject: boolean;
}

/** Once a text was emptied and saved it is no longer counted, and the others have new numbers. */
const idOf = ({ activeSourcePath, digest, page }: Studio) =>
  JSON.stringify(["html-studio", activeSourcePath, digest, page?.numbered.texts.length]);

/** What it returns is called at each drawing, and says whether all changes are saved or kept. */
export function createChangeKeeper(studio: Studio): () => boolean {
  let isKept = true;
  let keptId = "";
  let last: PageEdits["last"];
  return () => {
    const { edits } = studio;
    const id = edits.isUnsaved ? idOf(studio) : "";
    if (id === keptId && edits.last === last) return isKept;
    if (keptId && id !== keptId) forgetEdit(keptId);
    const changes = changesOf(studio);
    isKept = !id || (keepText(id, JSON.stringify(changes)) && changes.pictures.length === edits.changes.pictures.size);
    keptId = id;
    last = edits.last;
    return isKept;
  };
}

function changesOf({ edits, prefersProject }: Studio): KeptChanges {
  const { texts, pictures } = edits.changes;
  const isLarge = [...pictures.values()].join("").length > mostPictures;
  return { texts: [...texts], pictures: isLarge ? [] : [...pictures], prefersProject };
}

/** For a page that has just been read. */
export function restoreChanges(studio: Studio): void {
  const kept = keptText(idOf(studio));
  if (!kept) return;
  const { texts, pictures, prefersProject }: KeptChanges = JSON.parse(kept);
  for (const [index, text] of texts) studio.edits.add("texts", index, text);
  for (const [index, address] of pictures) studio.edits.add("pictures", index, address);
  studio.prefersProject = prefersProject;
}
