/*
 * Links a scene's compiled modules to each other and to the packages that the page brings, and
 * picks out the component. The `require` that `load` passes to a module looks among the packages
 * first, then goes through `resolve` back to `load`, so a module runs when it is first asked for.
 */
import * as React from "react";
import * as jsxRuntime from "react/jsx-runtime";
import * as framework from "../framework/index.ts";
import type { SceneBundle } from "./scene-bundle.ts";

const packages = new Map<string, unknown>([
  ["react", React],
  ["react/jsx-runtime", jsxRuntime],
  ["remotion", framework],
]);

const ENDINGS = ["", ".tsx", ".ts", "/index.tsx", "/index.ts"];

/** Runs the scene's modules and returns its component. */
export function loadScene({ modules }: SceneBundle): React.ComponentType {
  const loaded = new Map<string, Record<string, unknown>>();

  function resolve(specifier: string, importer: string): string {
    // "./Card" in src/scene.tsx becomes src/card, which `ENDINGS` completes to src/card.tsx. The
    // keys of `modules` are in lower case.
    const path = decodeURI(new URL(specifier.toLowerCase(), `scene:/${importer}`).pathname.slice(1));
    const found = ENDINGS.map((ending) => path + ending).find((candidate) => Object.hasOwn(modules, candidate));
    if (!found) throw new Error(`The scene has no module "${specifier}".`);
    return found;
  }

  function load(path: string): Record<string, unknown> {
    if (!loaded.has(path)) {
      const exports = {};
      // Stored before the module runs, so modules that import each other get the unfinished
      // exports instead of recursing without end.
      loaded.set(path, exports);
      modules[path]!((specifier) => packages.get(specifier) ?? load(resolve(specifier, path)), exports);
    }
    return loaded.get(path)!;
  }

  const entry = load("src/scene.tsx");
  // "export default function Scene" passes the host's check too.
  return (entry.Scene ?? entry.default) as React.ComponentType;
}
