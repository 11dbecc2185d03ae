// The site that the practice partner writes from an evidence pack: every text and picture, in a plain layout of its own.
import type { TargetEvidencePack } from "../../host/features/website-cloner/pack/pack-records.ts";

const types = `export interface Section {
  title: string
  text: string
  links: string[]
  images: string[]
}

export interface SiteData {
  title: string
  sections: Record<string, Section>
}
`;

const layout = `import type { ReactNode } from "react"
import { siteData } from "@/lib/site-data"
import "./globals.css"

export const metadata = { title: siteData.title }

export default function Layout({ children }: { children: ReactNode }) {
  return (
    <html>
      <body>{children}</body>
    </html>
  )
}
`;

const styles = `body { margin: 0; font: 16px/1.6 system-ui, sans-serif; color: #222; }
.block { padding: 56px max(24px, 50vw - 540px); text-align: center; }
.block:nth-child(even) { background: #f4f4f2; }
.block:first-child { display: flex; justify-content: space-between; align-items: center; padding-block: 12px; }
.block:first-child img { height: 36px; }
.pictures, .links { display: flex; flex-wrap: wrap; justify-content: center; align-items: center; gap: 24px; }
.pictures img, .pictures video { max-width: 100%; max-height: 240px; }
.links a { color: inherit; font-weight: 600; }
`;

const component = (name: string, section: string) => `import { siteData } from "@/lib/site-data"

export default function ${name}() {
  const { title, text, links, images } = siteData.sections[${JSON.stringify(section)}]
  return (
    <section className="block">
      {title && <h2>{title}</h2>}
      {text && <p>{text}</p>}
      <div className="pictures">
        {images.map((path) =>
          path.startsWith("/videos/") ? <video key={path} src={path} controls /> : <img key={path} src={path} alt="" />,
        )}
      </div>
      <nav className="links">
        {links.map((label) => <a key={label} href="#">{label}</a>)}
      </nav>
    </section>
  )
}
`;

function siteData(pack: TargetEvidencePack): string {
  const copied = pack.assets.flatMap(({ localPath, assetState, section }) =>
    localPath && /^public\/(?:images|videos)/.test(localPath)
      ? { path: localPath.slice("public".length), section, isVariant: assetState === "hover" }
      : [],
  );
  const names = pack.pageTopology.map(({ name }) => name);
  const sections = pack.pageTopology.map(({ name, evidence }, index) => {
    const isLast = index === names.length - 1;
    const placeless = isLast
      ? copied.filter(({ section }) => !names.includes(section ?? "")).map(({ path }) => path)
      : [];
    const images = [...pack.componentSpecs[index]!.assetPaths, ...placeless].filter(
      (path) => !copied.some((asset) => asset.path === path && asset.isVariant),
    );
    const title = pack.headings.find((heading) => evidence.toLowerCase().includes(heading.toLowerCase())) ?? "";
    const text = name === "header" ? "" : evidence.replace(new RegExp(RegExp.escape(title), "i"), "").trim();
    const links = { header: pack.navLabels, hero: pack.ctaLabels.slice(0, 2) }[name] ?? [];
    return [name, { title, text, links, images }];
  });
  const data = JSON.stringify({ title: pack.title, sections: Object.fromEntries(sections) }, null, 2);
  return `import type { SiteData } from "@/types"\n\nexport const siteData = ${data.replace('"sections":', "sections:")} satisfies SiteData\n`;
}

/** By path in the project. */
export function practiceSite(pack: TargetEvidencePack): Record<string, string> {
  const components = pack.componentSpecs.map((spec) => spec.component);
  const page = [
    ...components.map((name) => `import ${name} from "@/components/${name}"`),
    "\nexport default function Page() {\n  return (\n    <main>",
    ...components.map((name) => `      <${name} />`),
    "    </main>\n  )\n}\n",
  ];
  return {
    "CLONE_BRIEF.md": `# ${pack.title}\n\nA practice clone: the page's texts and pictures in a plain layout. No model wrote it.\n`,
    "SOURCE_NOTES.md": `# Source\n\nTexts and pictures are from ${pack.targetUrl} and belong to its owner.\n`,
    "src/types/index.ts": types,
    "src/lib/site-data.ts": siteData(pack),
    "src/app/globals.css": styles,
    "src/app/layout.tsx": layout,
    "src/app/page.tsx": page.join("\n"),
    ...Object.fromEntries(
      pack.componentSpecs.map((spec) => [
        `src/components/${spec.component}.tsx`,
        component(spec.component, spec.section),
      ]),
    ),
  };
}
