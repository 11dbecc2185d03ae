/*
 * Checks that a program was built for the expected processor by reading its header, without
 * running it. Windows programs are read as PE, all others as Mach-O, and the latter must also pass
 * a signature check. The readers give no architecture for bytes that they can't place, so such a
 * file counts as a mismatch.
 */
import { readFile } from "node:fs/promises";
import type { RuntimeArchitecture, RuntimeArtifact } from "./manifest.ts";

export type VerifyEntrypoint = (path: string, record: RuntimeArtifact, executable: boolean) => Promise<void>;

const PE_MACHINES: Record<number, RuntimeArchitecture> = { 34404: "x64", 43620: "arm64" };
const MACH_O_PROCESSORS: Record<number, RuntimeArchitecture> = { 16777223: "x64", 16777228: "arm64" };
/** By the magic number of a universal file. */
const SLICE_RECORD_BYTES: Record<number, number> = { 3405691582: 20, 3405691583: 32 };

export function readPeArchitecture(bytes: Buffer): RuntimeArchitecture | undefined {
  // The header's position is read from bytes 60 to 63, so a shorter file can't be read at all.
  if (bytes.length < 64 || bytes.readUInt16LE(0) !== 0x5a4d) return undefined;
  const header = bytes.readUInt32LE(60);
  // Six bytes must follow the position: four of signature and two of machine type. In a file of 70
  // bytes a header at 64 just fits, and one at 65 is refused.
  if (header > bytes.length - 6 || bytes.readUInt32LE(header) !== 0x4550) return undefined;
  return PE_MACHINES[bytes.readUInt16LE(header + 4)];
}

export function readMachOArchitectures(bytes: Buffer): Set<RuntimeArchitecture> {
  // Processors missing from the table are dropped, so a universal file may contain others besides.
  return new Set(processorTypes(bytes).flatMap((type) => MACH_O_PROCESSORS[type] ?? []));
}

function processorTypes(bytes: Buffer): number[] {
  if (bytes.length < 8) return [];
  const magic = bytes.readUInt32BE(0);
  // The magic number appears reversed when the file is little-endian, so the type must be read
  // that way too: `0c000001` gives 16777228, which is `arm64`.
  if (magic === 0xcefaedfe || magic === 0xcffaedfe) return [bytes.readUInt32LE(4)];
  if (magic === 0xfeedface || magic === 0xfeedfacf) return [bytes.readUInt32BE(4)];
  const step = SLICE_RECORD_BYTES[magic];
  const slices = bytes.readUInt32BE(4);
  // The last record's type must lie within the file. This also stops a huge slice count before an
  // array of that length is made.
  if (!step || 8 + (slices - 1) * step > bytes.length - 4) return [];
  return Array.from({ length: slices }, (_, slice) => bytes.readUInt32BE(8 + slice * step));
}

export function createVideoCorvantaRuntimeEntrypointVerifier({
  verifyMacSignature,
}: {
  verifyMacSignature?(path: string): Promise<void>;
}): VerifyEntrypoint {
  return async (path, { platform, architecture }, executable) => {
    if (!executable) return;
    const bytes = await readFile(path);
    const fits =
      platform === "win32"
        ? readPeArchitecture(bytes) === architecture
        : readMachOArchitectures(bytes).has(architecture);
    if (!fits) throw new Error("Video Corvanta runtime executable architecture mismatch");
    if (platform === "win32") return;
    // Without a verifier a macOS program is refused, not let through unsigned.
    if (!verifyMacSignature) throw new Error("Video Corvanta runtime macOS signature verifier is unavailable");
    await verifyMacSignature(path);
  };
}
