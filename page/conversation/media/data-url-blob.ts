/** The content of a Base64 data address. The page's policy lets nobody fetch one, and the window never follows one. */
export function dataUrlBlob(dataUrl: string): Blob {
  const [, type = "", content = ""] = /^data:([^;,]*);base64,(.*)$/s.exec(dataUrl) ?? [];
  const text = atob(content);
  // One call for each byte, as of `Uint8Array.from`, takes seconds for a photo.
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = text.charCodeAt(at);
  return new Blob([bytes], { type });
}
