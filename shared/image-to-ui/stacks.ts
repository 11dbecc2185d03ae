/** What a generated page is written with, and the library files that such a page loads (see `library-files.ts`). */
export const IMAGE_TO_UI_STACKS = {
  html_css: { libraries: ["fontAwesome"] },
  html_tailwind: { libraries: ["tailwind", "fontAwesome"] },
  react_tailwind: { libraries: ["react", "reactDom", "babel", "tailwind", "fontAwesome"] },
  vue_tailwind: { libraries: ["vue", "tailwind", "fontAwesome"] },
  bootstrap: { libraries: ["bootstrap", "fontAwesome"] },
  ionic_tailwind: { libraries: ["ionicModule", "ionicLoader", "ionicStyles", "tailwind", "fontAwesome"] },
} as const;

export type ImageToUiStack = keyof typeof IMAGE_TO_UI_STACKS;

export const isImageToUiStack = (value: unknown): value is ImageToUiStack =>
  typeof value === "string" && Object.hasOwn(IMAGE_TO_UI_STACKS, value);
