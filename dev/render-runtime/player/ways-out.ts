// Closes what the page's content policy leaves open: whoever opens a preview has no locked browser around it.

/** What opens a page or a connection, or makes elements in another way than those that are watched here. */
const CLOSED: [owner: object, ...members: string[]][] = [
  [globalThis, "open", "RTCPeerConnection", "webkitRTCPeerConnection", "XSLTProcessor"],
  [Document, "parseHTML"],
  [Document.prototype, "open", "execCommand"],
  [Element.prototype, "setHTML"],
  [ShadowRoot.prototype, "setHTML"],
  [CustomElementRegistry.prototype, "define"],
];

/** Elements that lead elsewhere or connect. A frame, even an empty one, would bring back the globals. */
const isWayOut = (name: string): boolean =>
  name === "a" ||
  name === "area" ||
  name === "embed" ||
  name === "fencedframe" ||
  name === "frame" ||
  name === "iframe" ||
  name === "link" ||
  name === "meta" ||
  name === "object";

export function closeWaysOut(): void {
  (Reflect.get(globalThis, "navigation") as EventTarget | undefined)?.addEventListener("navigate", (event) =>
    event.preventDefault(),
  );
  for (const [owner, ...members] of CLOSED) for (const member of members) Reflect.set(owner, member, undefined);
  replaceCreation("createElement", () => ["span"]);
  replaceCreation("createElementNS", ([namespace]) => [namespace, "g"]);
}

/** A scene that creates a way out gets a plain element. The policy keeps it from making elements out of texts. */
function replaceCreation(method: "createElement" | "createElementNS", plain: (args: unknown[]) => unknown[]): void {
  // Taken here, since a scene can replace the members of any prototype.
  const { apply } = Reflect;
  const create = Document.prototype[method] as (...args: unknown[]) => Element;
  const localName = Object.getOwnPropertyDescriptor(Element.prototype, "localName")!.get!;
  Reflect.set(Document.prototype, method, function (this: Document, ...args: unknown[]): Element {
    const element = apply(create, this, args);
    return isWayOut(apply(localName, element, [])) ? apply(create, this, plain(args)) : element;
  });
}
