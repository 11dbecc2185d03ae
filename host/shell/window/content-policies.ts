import { LOCAL_VIDEO_PREVIEW_SCHEME, PROMPT_LIBRARY_SCHEME } from "../../../shared/system/schemes.ts";

const media = `${LOCAL_VIDEO_PREVIEW_SCHEME}:`;
const data = `${PROMPT_LIBRARY_SCHEME}:`;

/** For the page that holds the bridge, which runs no script but our own. `services` are addresses that it reads itself. */
export function mainPagePolicy(services: readonly string[]): string {
  const origins = services.flatMap(originOf).join(" ");
  return [
    "default-src 'none'",
    // The splat viewer sorts in WebAssembly, in a worker that it makes from a blob, and reads its model from another.
    "script-src 'self' 'wasm-unsafe-eval'",
    "worker-src 'self' blob:",
    `connect-src 'self' blob: ${data} ${media} ${origins}`,
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    `img-src 'self' data: blob: https: ${data} ${media} ${origins}`,
    `media-src 'self' blob: https: ${media} ${origins}`,
    "frame-src 'self' https: data: blob: http://127.0.0.1:*",
  ].join("; ");
}

/**
 * For the frame that shows foreign pages as a browser would. It has no origin even if its element forgets the sandbox,
 * and it can't reach the plain HTTP services on this machine.
 */
export const previewFramePolicy = [
  "sandbox allow-scripts allow-forms",
  `default-src https: data: blob: ${media} 'unsafe-inline' 'unsafe-eval'`,
  "form-action https:",
  "frame-ancestors 'self'",
].join("; ");

/** An empty setting names no service, and a setting can't add a rule of its own to the policy. */
function originOf(address: string): string[] {
  const origin = URL.parse(address)?.origin ?? "";
  return /^https?:\/\/[\w.:-]+$/.test(origin) ? [origin] : [];
}
