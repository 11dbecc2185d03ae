/**
 * Pictures a file by the extension of its name, as a kind and an icon class. The rows of a table
 * are spread into a map once, when the module loads, and each lookup then reads that map. An
 * extension without an entry gets the plain file picture.
 */
export interface FileVisual {
  /** Stands behind a class name, such as "is-image". */
  kind: string;
  iconClass: string;
}

/**
 * Extensions are parted by single blanks and written in lower case without a dot, since they are
 * compared in that form.
 */
const kinds: readonly [kind: string, iconClass: string, extensions: string][] = [
  ["markdown", "ri-markdown-line", "md markdown mdx"],
  ["document", "ri-file-word-line", "doc docx odt rtf pages"],
  ["sheet", "ri-file-excel-line", "xls xlsx csv tsv ods numbers"],
  ["slides", "ri-file-ppt-line", "ppt pptx odp key"],
  ["pdf", "ri-file-pdf-line", "pdf"],
  ["image", "ri-image-line", "png jpg jpeg gif webp svg bmp ico avif heic tif tiff"],
  ["video", "ri-film-line", "mp4 mov webm mkv avi m4v"],
  ["audio", "ri-music-2-line", "mp3 wav m4a flac ogg aac"],
  ["archive", "ri-file-zip-line", "zip tar gz tgz 7z rar bz2 xz"],
  ["web", "ri-html5-line", "html htm"],
  [
    "code",
    "ri-file-code-line",
    "ts tsx js jsx mjs cjs json jsonc css scss less vue svelte py rb rs go java kt swift c h cc cpp hpp cs php lua " +
      "sh zsh bash ps1 bat sql yml yaml toml xml graphql proto",
  ],
  ["text", "ri-file-text-line", "txt log ini conf env"],
];

/**
 * Should an extension stand in two rows, the later row wins.
 */
const byExtension = new Map(
  kinds.flatMap(([kind, iconClass, extensions]) =>
    extensions.split(" ").map((extension) => [extension, { kind, iconClass }] as const),
  ),
);

/** How a file is pictured, by its name alone. */
export function artifactFileVisualForPath(path: string): FileVisual {
  // Only what follows the last dot of the last path segment counts: "a.tar.GZ" gives "gz", ".env"
  // gives "env", and "src.d/Makefile" gives an empty string.
  const extension = /\.([^.\\/]+)$/.exec(path)?.[1]?.toLowerCase() ?? "";
  return byExtension.get(extension) ?? { kind: "file", iconClass: "ri-file-line" };
}
