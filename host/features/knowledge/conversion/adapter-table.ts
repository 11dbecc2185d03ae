import type { Normalize } from "./adapter.ts";

export const NORMALIZER = "corvanta-source-normalizer";
export const NORMALIZER_VERSION = "0.1.0";

interface Conversions {
  /** For the knowledge base, which searches. */
  normalize: Normalize;
  /** For who reads the file itself, where that is another text. */
  read?: Normalize;
}

export interface SourceAdapter {
  extensions: string[];
  converter: string;
  /** Raise it to have the adapter's files converted again at their next import. */
  converterVersion: string;
  /** Reads only the entries that it needs, so the file itself may have any size. */
  readsInParts?: true;
  /** Called only in the worker, so that no parser is loaded into the host. */
  load(): Promise<Conversions>;
}

function adapter(
  extensions: string[],
  load: SourceAdapter["load"],
  converterVersion = NORMALIZER_VERSION,
): SourceAdapter {
  return { extensions, converter: NORMALIZER, converterVersion, load };
}

const inParts = (archive: SourceAdapter): SourceAdapter => ({ ...archive, readsInParts: true });

const adapters = [
  adapter([".md", ".txt"], () => import("../adapters/plain-text.ts"), "0.2.0"),
  adapter([".html", ".htm"], () => import("../adapters/html.ts"), "0.2.0"),
  adapter([".json"], () => import("../adapters/json.ts")),
  adapter([".csv", ".tsv"], () => import("../adapters/delimited-table.ts"), "0.2.0"),
  inParts(adapter([".docx"], () => import("../adapters/document.ts"), "0.3.0")),
  inParts(adapter([".pptx"], () => import("../adapters/presentation.ts"), "0.2.0")),
  inParts(adapter([".xlsx"], () => import("../adapters/workbook.ts"), "0.4.0")),
  adapter([".pdf"], () => import("../adapters/pdf.ts"), "0.3.0"),
  inParts(adapter([".zip"], () => import("../adapters/archive-listing.ts"))),
];

export function findAdapter(extension: string): SourceAdapter | undefined {
  return adapters.find(({ extensions }) => extensions.includes(extension));
}
