// A stand-in gateway whose 4K pictures are noise: the practice drawings compress far better than a photograph does.
import { randomBytes } from "node:crypto";
import { loadImageLibrary } from "../../host/core/image-library.ts";
import { json } from "../gateway/answer.ts";
import { media } from "../gateway/media/media-gateway.ts";
import type { GatewayFeature } from "../gateway/routes.ts";
import { startStandInGateway } from "../gateway/stand-in-gateway.ts";

const raw = { width: 3_840, height: 2_160, channels: 3 } as const;
const sharp = await loadImageLibrary();
/**
 * Remainders below 80 carry some 6.3 of a byte's 8 bits, so PNG can save only about a fifth: 3,840
 * × 2,160 × 3 bytes are 24.9 MB and shrink to roughly 20 MB.
 */
const pixels = randomBytes(raw.width * raw.height * raw.channels).map((byte) => byte % 80);
/**
 * Built once before the gateway starts, so that no request has to wait for the encoding.
 */
const answer = JSON.stringify({
  data: [{ b64_json: (await sharp(pixels, { raw }).png().toBuffer()).toString("base64") }],
});
/**
 * The answer is the same whatever resolution was asked for, so the 1K picture is as large as a 4K
 * one.
 */
const photographs: GatewayFeature = { routes: () => ({ "POST /v1/images/generations": () => json(answer) }) };

const gateway = await startStandInGateway({ features: [photographs, media] });
process.on("disconnect", () => process.exit());
process.send!(gateway.origin);
