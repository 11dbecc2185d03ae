import { createHash } from "node:crypto";
import { canonical } from "./canonical-address.ts";
import { mostResourceBytes, type OfflineResource, type OfflineResourceRequest } from "./resource-loader.ts";
import { parseStyle, rewriteStyle } from "./rewrite-style.ts";
import { selfContainedSvg } from "./self-contained-svg.ts";
import { staticScript } from "./static-script.ts";

export const MAX_TOTAL = 64 * 1024 * 1024;
const MAX_FILES = 128;
const mostUnresolved = 512;
const deepestStyle = 8;

/** Loads nothing, and is valid as an attribute, in a style and in a script. */
export const INERT_RESOURCE = "data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==";

export interface UnresolvedReference {
  reference: string;
  source: string;
  reason: "dynamic_reference" | "unsupported_reference" | "remote_resource" | "missing_resource" | "unsupported_script";
}

export interface PackedResource {
  path: string;
  bytes: Uint8Array;
  sha256: string;
  /** Where it was loaded from. */
  source: string;
  license: string | undefined;
}

export interface ResourceSettings {
  /** The names of the hosts from which files may be loaded; none by default. */
  allowedRemoteHosts?: readonly string[];
  /** Without it nothing is loaded. */
  loadResource?(request: OfflineResourceRequest): Promise<OfflineResource | undefined>;
}

const allowedData =
  /^data:(?:image\/(?:png|jpeg|gif|webp|avif)|font\/[a-z\d-]+|application\/(?:font-woff|x-font-ttf));/i;
const pictureEndings: Record<string, string> = {
  "image/png": ".png",
  "image/jpeg": ".jpg",
  "image/webp": ".webp",
  "image/avif": ".avif",
  "image/gif": ".gif",
  "image/svg+xml": ".svg",
};

export const digestOf = (bytes: Uint8Array): string => createHash("sha256").update(bytes).digest("hex");

/** What one export has packed and what it had to leave out. Resolve references one after another: their order numbers the files. */
export class ExportState {
  readonly packed: PackedResource[] = [];
  readonly unresolved: UnresolvedReference[] = [];
  readonly #settings: ResourceSettings;
  readonly #bySource = new Map<string, PackedResource>();
  #totalBytes = 0;

  constructor(settings: ResourceSettings) {
    this.#settings = settings;
  }

  /** Records what stays out, and returns what takes its place. */
  miss(reference: string, source: string, reason: UnresolvedReference["reason"]): string {
    if (this.unresolved.length >= mostUnresolved) throw new Error("Offline export reference limit exceeded");
    this.unresolved.push({ reference: reference.slice(0, 500), source: source.slice(0, 500), reason });
    return INERT_RESOURCE;
  }

  /** Packs the file of a reference, if it may be, and returns the text that takes the reference's place. */
  async asset(reference: string, source: string, kind: OfflineResourceRequest["kind"], depth = 0): Promise<string> {
    if (/[{}]/.test(reference)) return this.miss(reference, source, "dynamic_reference");
    const url = canonical(reference, source);
    if (url.startsWith("#")) return url;
    if (/^data:/i.test(url)) {
      const isAllowed = allowedData.test(url) || (await isSelfContainedPicture(url));
      return isAllowed ? url : this.miss("<unsupported data resource>", source, "unsupported_reference");
    }
    const host = url.startsWith("https:") ? new URL(url).hostname : null;
    if (host !== null && !this.#settings.allowedRemoteHosts?.includes(host))
      return this.miss(reference, source, "remote_resource");

    // Every packed file lies in "assets/", and the page beside that folder.
    const relative = ({ path }: PackedResource) => `./${source === "index.html" ? path : path.slice("assets/".length)}`;
    const known = this.#bySource.get(url);
    if (known) return relative(known);
    if (depth > deepestStyle || this.packed.length >= MAX_FILES)
      throw new Error("Offline export dependency limit exceeded");

    const loaded = await this.#load({ url, source, kind });
    if (!loaded) return this.miss(reference, source, "missing_resource");
    if (kind === "script" && !loaded.selfContainedScript) return this.miss(reference, source, "unsupported_script");
    const text = () => Buffer.from(loaded.bytes).toString("utf8");
    if (loaded.mimeType === "image/svg+xml" && !selfContainedSvg(text()))
      return this.miss(reference, source, "unsupported_reference");

    const resource = this.#pack(url, loaded);
    if (loaded.mimeType === "text/css" || /\.css$/i.test(url.replace(/[?#].*$/s, ""))) {
      resource.bytes = Buffer.from(await this.css(text(), url, depth + 1));
      resource.sha256 = digestOf(resource.bytes);
    }
    return relative(resource);
  }

  /** Returns the script with its addresses replaced, or nothing if it can't run offline. */
  async script(code: string, label: string, jsx: boolean): Promise<string> {
    const source = await staticScript(code, jsx);
    if (!source) {
      this.miss(label, "index.html", "unsupported_script");
      return "";
    }
    const { default: ts } = await import("typescript-api");
    const literals: import("typescript-api").StringLiteral[] = [];
    const collect = (node: import("typescript-api").Node): void => {
      if (ts.isStringLiteral(node) && node.text.startsWith("https://")) literals.push(node);
      ts.forEachChild(node, collect);
    };
    collect(source);
    let rewritten = code;
    // From the last to the first, so that the positions of the others stay right.
    for (const literal of literals.reverse()) {
      const address = JSON.stringify(await this.asset(literal.text, "index.html", "html"));
      rewritten = rewritten.slice(0, literal.getStart(source)) + address + rewritten.slice(literal.end);
    }
    return rewritten;
  }

  /** A sheet that can't be parsed stays as it is: a browser uses what it understands of it. */
  async css(text: string, source: string, depth = 0): Promise<string> {
    const sheet = await parseStyle(text);
    if (sheet) return rewriteStyle(sheet, (reference) => this.asset(reference, source, "css", depth));
    this.miss(source === "index.html" ? "<style>" : source, source, "unsupported_reference");
    return text;
  }

  async #load(request: OfflineResourceRequest): Promise<OfflineResource | undefined> {
    try {
      return await this.#settings.loadResource?.(request);
    } catch (error) {
      console.warn(`A file of an exported page was not loaded: ${request.url}`, error);
      return undefined;
    }
  }

  #pack(source: string, { bytes, mimeType = "", license }: OfflineResource): PackedResource {
    this.#totalBytes += bytes.length;
    if (bytes.length > mostResourceBytes || this.#totalBytes > MAX_TOTAL)
      throw new Error("Offline export asset size limit exceeded");
    const place = this.packed.length;
    const path = `assets/${place > 0 ? `${place}-` : ""}${fileName(source, mimeType)}`;
    const resource = { path, bytes, sha256: digestOf(bytes), source, license };
    this.#bySource.set(source, resource);
    this.packed.push(resource);
    return resource;
  }
}

/** Style sheets hold their ticks and arrows in such addresses. */
async function isSelfContainedPicture(url: string): Promise<boolean> {
  if (!/^data:image\/svg\+xml[;,]/i.test(url)) return false;
  const text = await fetch(url).then(
    (picture) => picture.text(),
    () => "",
  );
  return selfContainedSvg(text);
}

function fileName(address: string, mimeType: string): string {
  const segments = address.replace(/[?#].*$/s, "").split("/");
  const name = segments.findLast(Boolean)?.replace(/[^A-Za-z\d._-]/g, "_") ?? "asset";
  return name.includes(".") ? name : name + (pictureEndings[mimeType] ?? "");
}
