// A render finds the same letters on every machine. Chinese ones are too large to bring, and come from the system.

import mono from "@fontsource/jetbrains-mono/400.css?inline";
import boldMono from "@fontsource/jetbrains-mono/700.css?inline";
import inter from "@fontsource-variable/inter/wght.css?inline";
import sourceSerif from "@fontsource-variable/source-serif-4/wght.css?inline";

/** The bundler has put the files themselves into these texts. */
export function bringFonts(): void {
  const faces = document.createElement("style");
  faces.textContent = [inter, sourceSerif, mono, boldMono].join("\n").replaceAll(" Variable", "");
  document.head.append(faces);
}
