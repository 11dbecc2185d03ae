// Mends what models most often get wrong, so that the first build has a fair chance.
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { DATA_MODULE, isComponentPath, isTextFile, projectPathKey, TYPES_MODULE } from "./path-key.ts";
import { jsonFileText, POSTCSS_WITHOUT_PLUGINS } from "./scaffold.ts";

const normalizers = new Map<string, (content: string) => string>([
  ["tsconfig.json", relaxCompiler],
  [
    "postcss.config.mjs",
    (content) => (/\b(?:tailwindcss|autoprefixer)\b/i.test(content) ? POSTCSS_WITHOUT_PLUGINS : content),
  ],
  [TYPES_MODULE, (content) => content.replace(/\[key:\s*string\]:\s*unknown/g, "[key: string]: any")],
  [DATA_MODULE, loosenSiteData],
]);

/** Returns the same record if nothing changes. */
export function normalizeWebsiteClonerGeneratedProjectFile(file: GeneratedFile, relativePath: string): GeneratedFile {
  const normalize = isComponentPath(relativePath) ? exportComponent : normalizers.get(projectPathKey(relativePath));
  const content = normalize && isTextFile(file) ? normalize(file.content) : file.content;
  return content === file.content ? file : { ...file, content };
}

function relaxCompiler(content: string): string {
  try {
    const config = JSON.parse(content);
    return jsonFileText({
      ...config,
      compilerOptions: { ...config.compilerOptions, strict: false, noImplicitAny: false },
    });
  } catch {
    // The compiler also takes comments, which this can't keep.
    return content;
  }
}

const withDefaultExport = (content: string, name: string) => `${content.trimEnd()}\n\nexport default ${name}\n`;

function loosenSiteData(content: string): string {
  const loose = content.replace(/export const siteData\s*:[\w<>,|&[\]{}\s]+=/, "export const siteData: any =");
  return /export\s+default\s+siteData/.test(loose) ? loose : withDefaultExport(loose, "siteData");
}

function exportComponent(content: string): string {
  const name = /export\s+(?:function|const|class)\s+([A-Z]\w*)/.exec(content)?.[1];
  return name && !/export\s+default/.test(content) ? withDefaultExport(content, name) : content;
}
