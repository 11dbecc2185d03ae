/*
 * These tests run ContextImageStore against real files in a fresh folder, with pictures that sharp
 * makes on the spot. They follow a picture from its source file through turning, shrinking and
 * encoding to the stored blob, and back out as a data URL. They also cover the switch from PNG to
 * JPEG and a file that breaks off.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { ContextImageStore } from "./context-image-store.ts";

function openStore() {
  const folder = createTestFolder();
  const source = join(folder, "source");
  return { store: new ContextImageStore(join(folder, "blobs")), source, blobs: join(folder, "blobs") };
}

test("a picture stands upright, fits, and is stored once", async () => {
  const { store, source, blobs } = openStore();
  // Orientation 6 turns 4096 x 400 into 400 x 4096, and the limit of 2048 then halves both sides
  // to 200 x 2048.
  const photo = sharp({ create: { width: 4096, height: 400, channels: 3, background: "#c04020" } });
  writeFileSync(source, await photo.withMetadata({ orientation: 6 }).jpeg().toBuffer());
  const image = await store.storeFile(source, "photo.jpg");
  expect(image).toMatchObject({ mimeType: "image/png", width: 200, height: 2048, label: "photo.jpg" });
  // The same picture has the same digest, so the second call finds its blob in place and the
  // folder still holds one file.
  expect(await store.storeFile(source)).not.toHaveProperty("label");
  expect(readdirSync(blobs)).toEqual([`${image.blobId}.png`]);
  const [, content = ""] = store.readDataUrl(image)!.split("data:image/png;base64,");
  expect(Buffer.from(content, "base64")).toEqual(readFileSync(store.blobPath(image.blobId, image.mimeType)));

  rmSync(blobs, { recursive: true });
  expect(store.readDataUrl(image)).toBeNull();
});

test("what is too large as a PNG becomes a JPEG on white", async () => {
  const { store, source } = openStore();
  const side = 1200;
  // Three noise bytes for each of 1,440,000 pixels make 4,320,000 bytes, above the PNG limit of
  // 3,670,016.
  const noise = Buffer.alloc(side * side * 4);
  // Noise can't be packed. The first rows are transparent.
  for (let index = 0, value = 1; index < noise.length; index += 1) {
    value = (value * 48271) % 2147483647;
    // A buffer keeps the low eight bits of a number. Sixteen clear rows keep the noise below from
    // bleeding into the tested corner when JPEG compresses blocks.
    noise[index] = index % 4 < 3 ? value : index < side * 4 * 16 ? 0 : 255;
  }
  writeFileSync(
    source,
    await sharp(noise, { raw: { width: side, height: side, channels: 4 } })
      .png()
      .toBuffer(),
  );
  const image = await store.storeFile(source);
  expect(image.mimeType).toBe("image/jpeg");
  const path = store.blobPath(image.blobId, image.mimeType);
  expect(path.endsWith(".jpg")).toBe(true);
  const corner = await sharp(path).extract({ left: 0, top: 0, width: 1, height: 1 }).raw().toBuffer();
  expect([...corner]).toEqual([255, 255, 255]);
});

test("half a picture is refused", async () => {
  const { store, source } = openStore();
  const whole = await sharp({ create: { width: 400, height: 400, channels: 3, background: "#123456" } })
    .jpeg()
    .toBuffer();
  // The header survives the cut, so the failure has to come from decoding the pixels.
  writeFileSync(source, whole.subarray(0, whole.length / 2));
  await expect(store.storeFile(source)).rejects.toThrow();
});
