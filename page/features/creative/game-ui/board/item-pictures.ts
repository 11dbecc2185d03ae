import { getItemSrc, type WorkbenchItem } from "./items.ts";

interface Entry {
  /** What the picture was made from. */
  text: string;
  picture: HTMLImageElement;
  isLoaded: boolean;
}

export interface ItemPictures {
  /** The picture once it has loaded. The first call for a new text starts loading it. */
  of(item: WorkbenchItem): HTMLImageElement | undefined;
  keepOnly(items: readonly WorkbenchItem[]): void;
}

/** Decodes each picture of the board once. */
export function createItemPictures(loaded: () => void, failed: (item: WorkbenchItem) => void): ItemPictures {
  const entries = new Map<string, Entry>();

  function loadItemImage(item: WorkbenchItem, text: string): Entry {
    const entry: Entry = { text, picture: new Image(), isLoaded: false };
    entry.picture.onload = () => {
      entry.isLoaded = true;
      loaded();
    };
    entry.picture.onerror = () => failed(item);
    entry.picture.src = getItemSrc(item)!;
    entries.set(item.id, entry);
    return entry;
  }

  return {
    of(item) {
      const text = item.svgData || item.dataUrl;
      if (!text) return undefined;
      const known = entries.get(item.id);
      const entry = known?.text === text ? known : loadItemImage(item, text);
      return entry.isLoaded ? entry.picture : undefined;
    },
    keepOnly(items) {
      const kept = new Set(items.map(({ id }) => id));
      for (const id of entries.keys()) if (!kept.has(id)) entries.delete(id);
    },
  };
}
