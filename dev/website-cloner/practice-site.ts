// The site that the practice partner writes from an evidence pack: every text and picture, in a plain layout of its own.
import type { TargetEvidencePack } from "../../host/features/website-cloner/pack/pack-records.ts";

/**
 * Types for the written site, not for this program. They have to agree with what `siteData` below
 * builds, since the data file is checked against `SiteData`. `type` is optional because a field
 * line without `type=` yields undefined, which JSON leaves out.
 */
const types = `export interface Field {
  kind: string
  type?: string
  label: string
  placeholder: string
  options: string[]
  checked: boolean
  required: boolean
}

export interface Section {
  title: string
  text: string
  links: string[]
  images: string[]
  cards: { icon: string; size: number; text: string }[]
  fields: Field[]
}

export interface SiteData {
  title: string
  sections: Record<string, Section>
}
`;

/**
 * The `@/` imports here and in the components need an alias for `src/`, where `practiceSite` puts
 * the files.
 */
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

/**
 * The first typography token goes into the `font` shorthand as it is, so it must hold size and
 * family; an empty list gives the system font. The side padding keeps a block's content at 1080 px
 * or less: in a window 1400 px wide it is 700 - 540 = 160 px on either side.
 */
const styles = ({
  designTokens,
}: TargetEvidencePack) => `body { margin: 0; font: ${designTokens.typography[0] ?? "16px/1.6 system-ui, sans-serif"}; color: #222; }
.block { padding: 56px max(24px, 50vw - 540px); }
.block:nth-child(even) { background: #f4f4f2; }
.block:first-child { display: flex; justify-content: space-between; align-items: center; padding-block: 12px; }
.block:first-child img { height: 36px; }
.pictures, .links, .cards { display: flex; flex-wrap: wrap; align-items: center; gap: 24px; }
.pictures img, .pictures video { max-width: 100%; max-height: 240px; }
.links a { color: inherit; font-weight: 600; }
.card { flex: 1 1 200px; padding: 24px; border-radius: 12px; background: #fff; }
.form { display: grid; gap: 12px; max-width: 460px; }
.form :is(input:not([type="checkbox"]), select, textarea) { display: block; box-sizing: border-box; width: 100%; padding: 10px; font: inherit; }
`;

/**
 * `name` is pasted in as an identifier, while `section` goes through JSON so that a quote in it
 * stays part of the key. Where there are fields, the links turn into buttons of the form,
 * otherwise into anchors below.
 */
const component = (name: string, section: string) => `import { siteData } from "@/lib/site-data"
import type { Field, Section } from "@/types"

function input({ kind, type, placeholder, options, checked, required }: Field) {
  if (kind === "select") return <select>{options.map((label) => <option key={label}>{label}</option>)}</select>
  if (kind === "textarea") return <textarea placeholder={placeholder} required={required} />
  return <input type={type} placeholder={placeholder} defaultChecked={checked} required={required} />
}

export default function ${name}() {
  const { title, text, links, images, cards, fields }: Section = siteData.sections[${JSON.stringify(section)}]
  return (
    <section className="block">
      {title && <h2>{title}</h2>}
      {text && <p>{text}</p>}
      <div className="pictures">
        {images.map((path) =>
          path.startsWith("/videos/") ? <video key={path} src={path} controls /> : <img key={path} src={path} alt="" />,
        )}
      </div>
      <div className="cards">
        {cards.map((card) => (
          <div className="card" key={card.text}><img src={card.icon} width={card.size} alt="" /><p>{card.text}</p></div>
        ))}
      </div>
      {fields.length > 0 && (
        <form className="form">
          {fields.map((field) => <label key={field.label}>{field.label} {input(field)}</label>)}
          {links.map((label) => <button key={label}>{label}</button>)}
        </form>
      )}
      <nav className="links">
        {fields.length === 0 && links.map((label) => <a key={label} href="#">{label}</a>)}
      </nav>
    </section>
  )
}
`;

/** Reads a line such as 'input type=email, label "E-mail", placeholder "you@tea.example", required'. */
function fieldOf(line: string) {
  // An attribute that the line lacks gives an empty string, so `label` can fall back to `name`.
  const quoted = (name: string) => new RegExp(`\\b${name} "([^"]*)"`).exec(line)?.[1] ?? "";
  // A line has to start with a word, or the match is null and this throws. The line `select, label
  // "Evening"` gives the kind `select` and no type.
  const [, kind, type] = /^(\w+)(?: type=([\w-]+))?/.exec(line)!;
  // The list runs to the quote that ends the line or stands before a flag: from `options
  // "Thursday", "Friday", required` it takes `"Thursday", "Friday"`. The match below picks the
  // words between quotes and passes over the comma that separates them.
  const options = /options (".*?")(?:, (?:checked|required)|$)/.exec(line)?.[1] ?? "";
  return {
    kind,
    type,
    label: quoted("label") || quoted("name"),
    placeholder: quoted("placeholder"),
    options: options.match(/(?<=")[^",]+(?=")/g) ?? [],
    checked: line.includes(", checked"),
    required: line.endsWith(", required"),
  };
}

function siteData(pack: TargetEvidencePack): string {
  // Keeps copied pictures and videos under the address that the site serves them from:
  // `public/images/a.svg` becomes `/images/a.svg`. Assets without a local copy drop out.
  const copied = pack.assets.flatMap(({ localPath, assetState, section }) =>
    localPath && /^public\/(?:images|videos)/.test(localPath)
      ? { path: localPath.slice("public".length), section, isVariant: assetState === "hover" }
      : [],
  );
  const names = pack.pageTopology.map(({ name }) => name);
  // A section and its component spec are paired by position, so the specs must follow the order of
  // the topology and not be fewer.
  const sections = pack.pageTopology.map(({ name, evidence, fields: lines = [], icons = [] }, index) => {
    const isLast = index === names.length - 1;
    // Pictures that belong to no listed section would be lost, so the last section takes them in.
    const placeless = isLast
      ? copied.filter(({ section }) => !names.includes(section ?? "")).map(({ path }) => path)
      : [];
    // Hover variants are left out, as the plain layout has no hover state that could show them.
    const images = [...pack.componentSpecs[index]!.assetPaths, ...placeless].filter(
      (path) => !copied.some((asset) => asset.path === path && asset.isVariant),
    );
    // The first heading in the pack's order that occurs in the evidence wins, whatever its case.
    const heading = pack.headings.find((heading) => evidence.toLowerCase().includes(heading.toLowerCase())) ?? "";
    const title = name === "header" ? "" : heading;
    const fields = lines.map(fieldOf);
    const cards = icons.flatMap(({ path, beside, size }) => (path ? { icon: path, size, text: beside } : []));
    const calls = pack.ctaLabels.filter((label) => evidence.includes(label) && label !== title);
    // Of four calls the hero shows the first two. Other sections show calls just beside a form, as
    // its buttons; without one they stay in the running text.
    const links = { header: pack.navLabels, hero: calls.slice(0, 2) }[name] ?? (fields.length > 0 ? calls : []);
    const shownElsewhere = [
      title,
      ...links,
      ...cards.map((card) => card.text),
      ...fields.flatMap(({ label, options }) => [label, ...options]),
    ];
    // A string is cut once for its one appearance elsewhere, so a repeated word survives the
    // second time. From `Teas Oolong Fresh`, with the title `Teas` and a card `Oolong`, `Fresh` is
    // left once the spaces are folded.
    const rest = shownElsewhere.reduce((left, shown) => left.replace(shown, ""), evidence);
    const text = name === "header" ? "" : rest.replace(/\s+/g, " ").trim();
    return [name, { title, text, links, images, cards, fields }];
  });
  const data = JSON.stringify({ title: pack.title, sections: Object.fromEntries(sections) }, null, 2);
  // Quotes within the page title are escaped in JSON, so the first match is the key itself.
  // `satisfies` makes the site's type check fail if data and types drift apart.
  return `import type { SiteData } from "@/types"\n\nexport const siteData = ${data.replace('"sections":', "sections:")} satisfies SiteData\n`;
}

/** By path in the project. */
export function practiceSite(pack: TargetEvidencePack): Record<string, string> {
  // The order of the specs is the order of the page from top to bottom.
  const components = pack.componentSpecs.map((spec) => spec.component);
  const page = [
    ...components.map((name) => `import ${name} from "@/components/${name}"`),
    "\nexport default function Page() {\n  return (\n    <main>",
    ...components.map((name) => `      <${name} />`),
    "    </main>\n  )\n}\n",
  ];
  // `spec.section` must be a name from the topology, because the component looks up its data under
  // it and unpacks the result.
  return {
    "CLONE_BRIEF.md": `# ${pack.title}\n\nA practice clone: the page's texts and pictures in a plain layout. No model wrote it.\n`,
    "SOURCE_NOTES.md": `# Source\n\nTexts and pictures are from ${pack.targetUrl} and belong to its owner.\n`,
    "src/types/index.ts": types,
    "src/lib/site-data.ts": siteData(pack),
    "src/app/globals.css": styles(pack),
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
