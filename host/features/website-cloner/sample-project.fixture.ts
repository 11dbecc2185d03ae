import { basename, dirname, join } from "node:path";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import type {
  WebsiteClonerEvidenceCapture,
  WebsiteClonerViewport,
  WebsiteClonerViewportCapture,
} from "./capture/capture-records.ts";
import { buildTargetEvidencePack } from "./pack/build-pack.ts";
import { evidenceDocuments } from "./pack/evidence-documents.ts";
import { scaffoldFiles } from "./project/scaffold.ts";

const site = "https://tea.example";

const blocks = [
  { name: "header", tagName: "header", text: "Teas Our story", pictures: ["Logo.svg"] },
  { name: "hero", tagName: "section", text: "Leaves from Wuyi Order a box", pictures: ["hills.jpg"] },
  { name: "我们的茶", tagName: "section", text: "大红袍 水仙", pictures: ["a.png", "b.png", "b-lit.png"] },
  { name: "footer", tagName: "footer", text: "© Tea & Co", pictures: [] },
];

function viewportCapture(viewport: WebsiteClonerViewport): WebsiteClonerViewportCapture {
  const pictures = blocks.flatMap(({ name, pictures }) =>
    pictures.map((file) => ({ source: `${site}/img/${file}`, section: name })),
  );
  return {
    viewport,
    finalUrl: `${site}/zh-tw/`,
    screenshotBase64: "cGFnZQ==",
    renderedText: blocks.map(({ text }) => text).join("\n"),
    renderedDom: `<title>Tea &amp; Co</title><script>"<h1>no</h1>"</script>
      <header><nav><a href="/teas">Teas</a><a href="/story">Our story</a></nav></header>
      <h1>Leaves from <em>Wuyi</em></h1><a class="btn" href="/box">Order a box</a><footer></footer>`,
    computedStyles: ["h1: color=rgb(20, 60, 40); font=700 48px serif; padding=0px; border-radius=8px"],
    assets: [`${site}/favicon.ico`, ...pictures.map(({ source }) => source)],
    assetDetails: pictures.map((picture) => {
      const folded = picture.source.includes("-lit");
      return { ...picture, width: 99.6, height: 50, folded, assetState: folded ? "hover" : "default" };
    }),
    assetContents: pictures.map(({ source }) => ({ source, mimeType: "image/png", base64: "cGljdHVyZQ==" })),
    links: [`${site}/teas`],
    xhrSummary: null,
    sectionCandidates: blocks.map(({ pictures, ...block }, index) => ({
      ...block,
      order: index + 1,
      selector: block.tagName,
      assetUrls: pictures.map((file) => `${site}/img/${file}`),
      top: index * 400,
      height: 400,
      containsPrimaryHeading: block.name === "hero",
      screenshotBase64: "Y3JvcA==",
    })),
    overlayDetections: [],
    qualityFlags: [],
    pageMetrics: { scrollHeight: 1600, viewportWidth: 1440, viewportHeight: 1100 },
  };
}

export const sampleCapture: WebsiteClonerEvidenceCapture = {
  captures: (["desktop", "tablet", "mobile"] as const).map(viewportCapture),
  crawlability: { ok: true, reasons: [] },
};

export const samplePack = buildTargetEvidencePack(`复刻 ${site}/zh-tw/。`, [], sampleCapture);

const component = (name: string, markup: string) =>
  `import { siteData } from "@/lib/site-data"\nexport default function ${name}() {\n  return ${markup}\n}\n`;

/** A faithful clone of the sample, by path. */
export const sampleProject: Record<string, string> = {
  ...Object.fromEntries([...scaffoldFiles("tea-clone"), ...evidenceDocuments(samplePack)]),
  "src/types/index.ts": "export interface SiteData { sections: Record<string, any> }\n",
  "src/lib/site-data.ts": `import { type SiteData } from "@/types"
export const siteData = {
  sections: {
    header: { logo: "/images/logo.svg", links: ["Teas", "Our story"] },
    hero: { title: "Leaves from Wuyi", action: "Order a box" },
    "section-3": [{ image: "/images/a.png" }, { image: "/images/b.png", hoverImage: "/images/b-lit.png" }],
    footer: "© Tea & Co",
  },
} satisfies SiteData
`,
  "src/app/globals.css": ".bar, .cards { display: flex }\n.hero { background: url(/images/hills.jpg) }\n",
  "src/app/layout.tsx":
    'import "./globals.css"\nexport default function Layout({ children }) {\n  return <html><body>{children}</body></html>\n}\n',
  "src/app/page.tsx": `import Header from "@/components/Header"
import HeroSection from "@/components/HeroSection"
import Teas from "../components/Section3Section"
import Footer from "@/components/Footer"
export default function Page() {
  return <><Header /><HeroSection /><Teas /><Footer /></>
}
`,
  "src/components/Header.tsx": component("Header", '<img className="bar" src={siteData.sections.header.logo} />'),
  "src/components/HeroSection.tsx": component(
    "HeroSection",
    '<h1 className="hero">{siteData.sections.hero.title}</h1>',
  ),
  "src/components/Section3Section.tsx": component(
    "Teas",
    '<p className="cards">{siteData.sections["section-3"].length}</p>',
  ),
  "src/components/Footer.tsx": component("Footer", "<footer>{siteData.sections.footer}</footer>"),
};

export function generatedFiles(contents: Record<string, string | undefined>, folder = "/site"): GeneratedFile[] {
  return Object.entries(contents).flatMap(([path, content]) =>
    content === undefined
      ? []
      : { destinationDirectory: join(folder, dirname(path)), filename: basename(path), content, contentKind: "text" },
  );
}

/** For spreading over `sampleProject`. */
export function withReplaced(path: string, before: string | RegExp, after: string): Record<string, string> {
  return { [path]: sampleProject[path]!.replace(before, after) };
}
