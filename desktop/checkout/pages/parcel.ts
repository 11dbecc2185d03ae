// The browser's driver copies a value several times over, piece by piece, which takes a second for a large workbench.
// So plain data travels to the page as one JSON text.

type Path = (string | number)[];

/** JSON leaves out what is undefined, so the places of such members travel beside it. */
export type PlainParcel = { json: string; undefinedAt: Path[] };

export type Parcel = PlainParcel | { value: unknown };

/** What lies deeper is taken for a cycle. */
const mostDepth = 64;

export function pack(value: unknown): Parcel {
  const undefinedAt: Path[] = [];
  const path: Path = [];

  function isPlain(part: unknown): boolean {
    if (part === undefined) return undefinedAt.push([...path]) > 0;
    if (typeof part === "number") return Number.isFinite(part);
    if (typeof part !== "object" || part === null) return part === null || ["string", "boolean"].includes(typeof part);
    const isList = Array.isArray(part);
    if (path.length > mostDepth || (!isList && Object.getPrototypeOf(part) !== Object.prototype)) return false;
    for (const key of isList ? part.keys() : Object.keys(part)) {
      path.push(key);
      if (key === "__proto__" || !isPlain(part[key as keyof object])) return false;
      path.pop();
    }
    return true;
  }

  return ["object", "string"].includes(typeof value) && isPlain(value)
    ? { json: JSON.stringify(value), undefinedAt }
    : { value };
}
