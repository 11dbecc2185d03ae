import { expect, test } from "vitest";
import { generatedFiles } from "../sample-project.fixture.ts";
import { normalizeWebsiteClonerComponentPropContracts } from "./component-props.ts";
import { websiteClonerNodeProjectBatch, websiteClonerProjectFilesForEvidenceLabels } from "./generation-batches.ts";
import { normalizeWebsiteClonerGeneratedProjectFile } from "./normalize-file.ts";
import { normalizeWebsiteClonerTypeExports } from "./type-exports.ts";

test("files are asked for after what they depend on, and each section's spec calls for its component", () => {
  const specs = ["plans", "faq-list", "div", "价格"].map((name) => `docs/research/components/${name}.spec.md`);
  let missing = websiteClonerProjectFilesForEvidenceLabels(specs).filter((file) => file.startsWith("src"));
  const batches: string[] = [];
  while (missing.length > 0) {
    const batch = websiteClonerNodeProjectBatch(missing);
    batches.push(batch.map((file) => file.split("\\").at(-1)).join());
    missing = missing.filter((file) => !batch.includes(file));
  }
  expect(batches).toEqual([
    "index.ts,site-data.ts,globals.css,layout.tsx",
    "PlansSection.tsx",
    "page.tsx",
    "FaqListSection.tsx",
  ]);
});

test.each([
  [
    "tsconfig.json",
    '{"compilerOptions":{"strict":true}}',
    '{\n  "compilerOptions": {\n    "strict": false,\n    "noImplicitAny": false\n  }\n}\n',
  ],
  ["tsconfig.json", "// mine\n{}", null],
  ["postcss.config.mjs", "{ TailwindCSS: {} }", "const config = { plugins: {} }\n\nexport default config\n"],
  ["./src/types/index.ts", "{ [key:string]: unknown }", "{ [key: string]: any }"],
  [
    "src/lib/site-data.ts",
    "export const siteData : SiteData = {}\n",
    "export const siteData: any = {}\n\nexport default siteData\n",
  ],
  [
    "src\\Components\\Hero.tsx",
    "export const a = 1\nexport function Hero() {}",
    "export const a = 1\nexport function Hero() {}\n\nexport default Hero\n",
  ],
  ["src/components/Hero.tsx", "export const A = 1; export default B", null],
])("%s is normalized %#", (path, content, normalized) => {
  const [file] = generatedFiles({ [path]: content });
  const result = normalizeWebsiteClonerGeneratedProjectFile(file!, path);
  expect(result === file ? null : result.content).toBe(normalized);
});

test("components take the props that the page passes, and imported types exist", () => {
  const files = generatedFiles({
    "src/app/page.tsx": `import type { Card, Plan as P } from '@/types'; import { type SiteData } from "@/types"; <Hero\n data={1} /><Plans a="" /><Footer />`,
    "src/components/hero.tsx": "const Hero = ( ) => null",
    "src/components/Plans.tsx": "function Plans({ a }) {}",
    "src/components/Footer.tsx": "function Footer() {}",
    "src/types/index.ts": "export interface Card {}\n\n",
  });
  normalizeWebsiteClonerComponentPropContracts(files, "/site");
  normalizeWebsiteClonerTypeExports(files, "/site");
  normalizeWebsiteClonerTypeExports(files, "/site");
  expect(files.slice(1).map(({ content }) => content)).toEqual([
    "const Hero = (_props: Record<string, unknown> = {}) => null",
    "function Plans({ a }) {}",
    "function Footer() {}",
    "export interface Card {}\n\nexport type Plan = Record<string, any>\n\nexport type SiteData = { sections: Record<string, any> }\n",
  ]);
});
