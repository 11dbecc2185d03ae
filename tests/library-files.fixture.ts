// Small local files in place of the public ones that generated pages load. Imported by the application too, so that an
// export finds them without a network: see `NODE_OPTIONS` in the walk.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { LIBRARY_FILES } from "../shared/image-to-ui/library-files.ts";

const font = join(
  import.meta.dirname,
  "../node_modules/@fontsource/jetbrains-mono/files/jetbrains-mono-latin-700-normal.woff2",
);
const icons = `@font-face { font-family: Icons; src: url(../webfonts/fa-solid-900.woff2) format("woff2"), url(../webfonts/fa-solid-900.svg#fontawesome) format("svg") }
h1 { font-family: Icons !important; text-transform: uppercase }`;

const files: Record<string, { type: string; body: () => string | Buffer<ArrayBuffer> }> = {
  [LIBRARY_FILES.fontAwesome.address]: { type: "text/css", body: () => icons },
  [new URL("../webfonts/fa-solid-900.woff2", LIBRARY_FILES.fontAwesome.address).href]: {
    type: "font/woff2",
    body: () => readFileSync(font),
  },
};

export function libraryFile(address: string): { type: string; body: string | Buffer<ArrayBuffer> } | undefined {
  const file = files[address];
  return file && { type: file.type, body: file.body() };
}

const realFetch = globalThis.fetch;
globalThis.fetch = async (input, init) => {
  const file = libraryFile(input instanceof Request ? input.url : String(input));
  return file ? new Response(file.body, { headers: { "content-type": file.type } }) : realFetch(input, init);
};
