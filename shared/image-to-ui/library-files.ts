/** The public servers from which generated pages load their libraries, without a path. */
export const LIBRARY_ORIGINS = {
  cssFramework: "https://cdn.tailwindcss.com",
  packages: "https://cdn.jsdelivr.net",
  libraries: "https://cdnjs.cloudflare.com",
} as const;

/** The public servers from which generated pages load stand-in pictures. */
export const PICTURE_ORIGINS = {
  avatars: "https://api.dicebear.com",
  photos: "https://images.unsplash.com",
} as const;

/** The hosts whose files an exported page takes with it. */
export const OFFLINE_HOSTS: readonly string[] = [
  ...Object.values(LIBRARY_ORIGINS),
  ...Object.values(PICTURE_ORIGINS),
].map((origin) => new URL(origin).hostname);

export interface LibraryFile {
  address: string;
  kind: "script" | "module" | "style";
  /** The panel's own preview may load it, beside the preview window. */
  inline: boolean;
  /** A script that loads nothing more, so it also works from an exported folder. */
  selfContained?: boolean;
}

const { cssFramework, packages, libraries } = LIBRARY_ORIGINS;
const ionic = `${packages}/npm/@ionic/core@7.5.2`;

/**
 * The one table of the library files that a generated page may load. The engine tells the model these addresses, and
 * previews and exports admit no others: an address that differs by a version would leave the page blank.
 */
export const LIBRARY_FILES = {
  tailwind: { address: cssFramework, kind: "script", inline: true, selfContained: true },
  react: script(`${packages}/npm/react@18.0.0/umd/react.development.js`),
  reactDom: script(`${packages}/npm/react-dom@18.0.0/umd/react-dom.development.js`),
  babel: script(`${packages}/npm/@babel/standalone@7.25.6/babel.min.js`),
  vue: script(`${packages}/npm/vue@3.3.11/dist/vue.global.js`),
  ionicModule: { address: `${ionic}/dist/ionic/ionic.esm.js`, kind: "module", inline: false },
  ionicLoader: { address: `${ionic}/dist/ionic/ionic.js`, kind: "script", inline: false },
  ionicStyles: style(`${ionic}/css/ionic.bundle.css`),
  bootstrap: style(`${packages}/npm/bootstrap@5.3.2/dist/css/bootstrap.min.css`),
  fontAwesome: style(`${libraries}/ajax/libs/font-awesome/5.15.3/css/all.min.css`),
} as const satisfies Record<string, LibraryFile>;

function script(address: string) {
  return { address, kind: "script", inline: true, selfContained: true } as const;
}

function style(address: string) {
  return { address, kind: "style", inline: true } as const;
}
