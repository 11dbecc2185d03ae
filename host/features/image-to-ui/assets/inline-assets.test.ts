/*
 * Checks how pictures from a workspace folder get into a page as data addresses. The helpers build
 * evidence that matches one small set of bytes, a folder holding these bytes at the recorded
 * paths, and a page around a body. A refusal is then provoked by changing a single field of the
 * evidence, or the page.
 */
import { createHash, randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import { folderWith } from "../../../test-folder.fixture.ts";
import { inlineImageToUiAssets } from "./inline-assets.ts";

/**
 * Has the RIFF and WEBP marks of the format but no image data, which is enough because inlining
 * looks at the signature and doesn't decode.
 */
const webp = Buffer.from("RIFF0000WEBP-picture");
const address = `data:image/webp;base64,${webp.toString("base64")}`;

/**
 * A random id gives each picture its own path, so several in one list are no duplicates.
 */
function picture(change: Partial<ImageToUiAssetEvidence> = {}): ImageToUiAssetEvidence {
  const assetId = randomUUID();
  return {
    assetId,
    role: "hero",
    mimeType: "image/webp",
    relativePath: `assets/${assetId}.webp`,
    sha256: createHash("sha256").update(webp).digest("hex"),
    sizeBytes: webp.length,
    method: "image_generation",
    referenceUsed: false,
    ...change,
  };
}

const workspaceOf = (...pictures: ImageToUiAssetEvidence[]) =>
  folderWith(Object.fromEntries(pictures.map(({ relativePath }) => [relativePath, webp])));

const page = (body: string) => `<!DOCTYPE html><html><head></head><body>${body}</body></html>`;

test("every place in which a page may name its picture gets the picture itself", async () => {
  const asset = picture();
  const name = asset.relativePath;
  const html = page(
    `<img src="./${name}"><p style="background: URL('/${name}')"></p><template><img src="${name}"></template>` +
      `<style>.a::before { content: "x"; background: url(${name}) } /* url(assets/old.png) */</style>` +
      `<script type="text/babel">const Hero = () => <img src="${name}" alt='keep "me"' />; const two = [\`${name}\`, "assets"]</script>`,
  );
  const inlined = await inlineImageToUiAssets(html, workspaceOf(asset), [asset]);
  // Six references are replaced: two images, two styles and two script literals. Splitting at six
  // places gives seven parts.
  expect(inlined.split(address)).toHaveLength(7);
  // The template literal has become a quoted string, while the text around it, with its mixed
  // quotes, is unchanged.
  expect(inlined).toContain(`<img src="${address}" alt='keep "me"' />; const two = ["${address}", "assets"]`);
  // Had the CSS comment been read as a reference, the call would have failed, for there is no such
  // picture.
  expect(inlined).toContain("/* url(assets/old.png) */");
});

test.each([
  ["a picture that the page doesn't show", "asset_not_used", [picture()], ""],
  ["a path that is put together", "unknown_asset_reference", [], `<script>const path = "assets/" + id</script>`],
  ["a file that has grown", "asset_file_invalid", [picture({ sizeBytes: webp.length - 1 })], ""],
  ["a file with other bytes", "asset_hash_mismatch", [picture({ sha256: "0".repeat(64) })], ""],
  ["a picture of another type", "asset_mime_mismatch", [picture({ mimeType: "image/png" })], ""],
  ["a path out of the folder", "asset_path_invalid", [picture({ relativePath: "assets/../../key.webp" })], ""],
  ["six pictures", "asset_count_exceeded", Array.from({ length: 6 }, () => picture()), ""],
])("refuses %s", async (_, code, assets, body) => {
  // The files always hold the same bytes, so the mismatches come from the evidence alone.
  await expect(inlineImageToUiAssets(page(body), workspaceOf(...assets), assets)).rejects.toMatchObject({ code });
});

test("a preview may leave pictures out, and a page without pictures stays as it is", async () => {
  const asset = picture();
  const html = "<html><body>Hello";
  // The closing tag shows that the page went through the parser.
  await expect(inlineImageToUiAssets(html, workspaceOf(asset), [asset], false)).resolves.toContain("Hello</body>");
  // Without pictures the very same text comes back, unclosed tags included, and the workspace
  // isn't touched.
  await expect(inlineImageToUiAssets(html, "", [])).resolves.toBe(html);
});
