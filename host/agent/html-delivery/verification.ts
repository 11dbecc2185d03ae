import { isUtf8 } from "node:buffer";
import { existsSync } from "node:fs";
import { lstat } from "node:fs/promises";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { cssReferences } from "./css-references.ts";
import { foldersAround } from "./folders-around.ts";
import { htmlReferences } from "./html-references.ts";
import type { Reference } from "./references.ts";
import type { HtmlDeliveryReport, MissingResource } from "./report.ts";

const MAX_DEPTH = 8;

/** What relative references resolve against; null when that can't be told. */
type Base = { directory: string } | { url: string } | null;

/** Where a reference stands. */
interface Origin {
  file: string;
  base: Base;
  depth: number;
}

const dynamic = /[{}]|<%|%>|\[\[|\]\]/;
const remote = /^(?:https?:)?\/\//i;
const scheme = /^[a-z][a-z0-9+.-]*:/i;
const placeholderBase = "https://page.invalid/";

export interface Surroundings {
  /** No reference leads out of it. */
  root: string;
  /** The folder with all that a build has made. Its addresses can be meant for a folder of the server, such as "/repo/". */
  builtSite: string | null;
  mostFiles: number;
  mostSourceBytes: number;
}

/** What a page points at without needing it to be whole. */
export interface NamedByPage {
  kind: "link" | "program";
  text: string;
  /** Those from which its addresses may count. */
  folders: readonly string[];
}

/** Follows the references of pages through their stylesheets, within one budget. */
export class Verification {
  readonly #host: CorvantaBackendHost;
  readonly #root: string;
  readonly #surroundings: Surroundings;
  readonly #entryPath: string;
  /** The files that are there, some more than once. */
  readonly found: string[] = [];
  /** The folders from which addresses that begin with "/" have counted. */
  readonly siteFolders = new Set<string>();
  readonly named: NamedByPage[] = [];
  readonly #visited = new Set<string>();
  readonly #parsedSheets = new Set<string>();
  readonly #missing = new Map<string, MissingResource>();
  readonly #external = new Set<string>();
  readonly #unresolved = new Set<string>();
  #bytesRead = 0;

  constructor(host: CorvantaBackendHost, entryPath: string, surroundings: Surroundings) {
    this.#host = host;
    this.#root = surroundings.root;
    this.#surroundings = surroundings;
    this.#entryPath = entryPath;
  }

  report(): HtmlDeliveryReport {
    const otherwise = this.#unresolved.size > 0 ? "unverified" : "complete";
    return {
      entryPath: this.#entryPath,
      status: this.#missing.size > 0 ? "incomplete" : otherwise,
      missingLocal: [...this.#missing.values()],
      externalReferences: [...this.#external],
      unresolvedReferences: [...this.#unresolved],
    };
  }

  /** Returns null, so that a step can record its failure and return in one line. */
  unresolved(reference: string, reason: string): null {
    this.#unresolved.add(`${reference} (${reason})`);
    return null;
  }

  async html(file = this.#entryPath): Promise<void> {
    const source = (await this.#inspect(file, file, file)) && (await this.#readSource(file));
    if (!source) return;
    const page = htmlReferences(source);
    const base = this.#base(page.base?.trim() ?? "", dirname(file));
    await this.#follow(page.references, { file, base, depth: 0 });
  }

  async #css(text: string, origin: Origin): Promise<void> {
    try {
      await this.#follow(cssReferences(text), origin);
    } catch {
      this.unresolved(origin.file, "invalid CSS");
    }
  }

  async #follow(references: readonly Reference[], origin: Origin): Promise<void> {
    for (const reference of references) {
      if (reference.kind === "unresolved") this.unresolved(reference.text, reference.reason);
      else if (reference.kind === "inline-css") await this.#css(reference.text, origin);
      else if (reference.kind === "link" || reference.kind === "program") {
        const { base } = origin;
        if (base && "directory" in base) this.named.push({ ...reference, folders: [base.directory] });
      } else await this.#resource(reference.text.trim(), reference.kind, { ...origin, depth: origin.depth + 1 });
    }
  }

  async #resource(reference: string, kind: "file" | "stylesheet", { file, base, depth }: Origin): Promise<void> {
    const path = this.#locate(reference, base);
    if (!path || (kind === "stylesheet" && this.#parsedSheets.has(path))) return;
    if (depth > MAX_DEPTH) return void this.unresolved(reference, "dependency depth limit");
    if (!(await this.#inspect(path, reference, file)) || kind !== "stylesheet") return;
    this.#parsedSheets.add(path);
    const source = await this.#readSource(path);
    if (source) await this.#css(source, { file: path, base: { directory: dirname(path) }, depth });
  }

  /** The local file that a reference names; null for every other reference, which is recorded as what it is. */
  #locate(reference: string, base: Base): string | null {
    if (/^(?:$|#|data:)/i.test(reference)) return null;
    if (dynamic.test(reference)) return this.unresolved(reference, "dynamic reference");
    if (remote.test(reference)) return this.#remote(reference, URL.canParse(reference, placeholderBase) && reference);
    if (scheme.test(reference)) return this.unresolved(reference, "unsupported URL scheme");
    if (!base) return this.unresolved(reference, "unresolved base URL");
    if ("url" in base) return this.#remote(reference, URL.parse(reference, base.url)?.href ?? false);
    return this.#local(reference, base.directory);
  }

  #remote(reference: string, address: string | false): null {
    if (!address) return this.unresolved(reference, "invalid URL");
    this.#external.add(address);
    return null;
  }

  #local(reference: string, directory: string): string | null {
    const decoded = decodedPathOf(reference);
    const isPath = decoded !== null && !decoded.includes("\0") && !decoded.includes("\\") && !scheme.test(decoded);
    const path =
      isPath && (decoded.startsWith("/") ? this.#fromSiteRoot(decoded, directory) : resolve(directory, decoded));
    return path && this.#contains(path) ? path : this.unresolved(reference, "invalid URL or workspace boundary");
  }

  /** A site's root can be any folder around its page, and its build serves what lies in "public" from there too. */
  #fromSiteRoot(decoded: string, directory: string): string {
    const { builtSite } = this.#surroundings;
    for (const folder of foldersAround(directory, this.#root)) {
      const path = [join(folder, decoded), join(folder, "public", decoded)].find(existsSync);
      if (!path) continue;
      this.siteFolders.add(folder);
      return path;
    }
    const withoutBase = builtSite && join(builtSite, decoded.replace(/^\/[^/]+(?=\/.)/, ""));
    return withoutBase && existsSync(withoutBase) ? withoutBase : join(this.#root, decoded);
  }

  #base(href: string, pageDirectory: string): Base {
    if (dynamic.test(href)) return this.unresolved(href, "dynamic base URL");
    if (remote.test(href)) {
      const url = URL.parse(href, placeholderBase)?.href;
      return url ? { url } : this.unresolved(href, "invalid base URL");
    }
    if (scheme.test(href)) return this.unresolved(href, "unsupported base URL");
    if (/^(?:$|[?#])/.test(href)) return { directory: pageDirectory };
    const path = this.#local(href, pageDirectory);
    if (!path) return null;
    return { directory: decodedPathOf(href)?.endsWith("/") ? path : dirname(path) };
  }

  /** True for a regular file inside the workspace that no symbolic link leads to. */
  async #inspect(path: string, reference: string, referencedBy: string): Promise<true | null> {
    if (!this.#contains(path)) return this.unresolved(reference, "outside workspace");
    if (!this.#visited.has(path) && this.#visited.size >= this.#surroundings.mostFiles)
      return this.unresolved(reference, "dependency limit");
    this.#visited.add(path);
    try {
      if (await isPlainFile(this.#root, path)) {
        this.found.push(path);
        return true;
      }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") {
        this.#missing.set(`${referencedBy}\0${reference}`, { referencedBy, reference, resolvedPath: path });
        return null;
      }
    }
    return this.unresolved(reference, "unreadable file or symbolic link");
  }

  async #readSource(path: string): Promise<string | null> {
    const { bytes, refusal } = await this.#host.readProjectFile(
      this.#root,
      path,
      this.#surroundings.mostSourceBytes - this.#bytesRead,
    );
    if (!bytes) return this.unresolved(path, refusal === "too_large" ? "source byte budget" : "unreadable source");
    this.#bytesRead += bytes.length;
    // Of another encoding, the addresses can mostly be read all the same.
    if (!isUtf8(bytes)) this.unresolved(path, "unreadable source");
    // Pictures within a page can be most of it.
    return bytes.toString(isUtf8(bytes) ? "utf8" : "latin1").replace(/(?<=data:image\/)[^"')\s<>]{1000,}/g, "");
  }

  #contains(path: string): boolean {
    const fromRoot = relative(this.#root, path);
    return fromRoot.split(sep)[0] !== ".." && !isAbsolute(fromRoot);
  }
}

function decodedPathOf(reference: string): string | null {
  try {
    return decodeURIComponent(reference.replace(/[?#].*/s, ""));
  } catch {
    // A stray percent sign: the caller reports the reference as invalid.
    return null;
  }
}

/** Walks down from the root without following links; throws where a component is missing. */
async function isPlainFile(root: string, path: string): Promise<boolean> {
  let current = root;
  for (const name of relative(root, path).split(sep)) {
    if (!(await lstat(current)).isDirectory()) return false;
    current = join(current, name);
  }
  return (await lstat(current)).isFile();
}
