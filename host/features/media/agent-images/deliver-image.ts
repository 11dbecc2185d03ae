// One picture from the chat's provider, from the order to its file. The provider hands it out only once.
import { mkdir } from "node:fs/promises";
import { basename, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { createFileAtomic } from "../../../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { imageTypeOf } from "../../../providers/structured/image-types.ts";
import type { ImageRequestDiagnostic, ProviderImageResult } from "../../../providers/web-routes/image-requests.ts";
import { inspectImage } from "../../../velmora/media/inspect-image.ts";
import { prepareOutputFolder } from "../../../velmora/media/output-folder.ts";
import { type Exchange, failureText, unwrittenText } from "./failure-text.ts";

const RETRY_MS = 2_000;

export interface ImageOrder {
  workspace: string;
  folder: string;
  ask(report: (diagnostic: ImageRequestDiagnostic) => void): Promise<ProviderImageResult>;
  /** Called when the picture has arrived, so that a name can't be taken during the wait. */
  filename(): string;
  log(diagnostic: ImageRequestDiagnostic): void;
  /** A picture that the disk refused at first has been stored after all. */
  onStoredLater(item: GalleryItem): void;
}

/** Returns the item as it ends. */
export async function deliverImage(
  host: CorvantaBackendHost,
  item: GalleryItem,
  order: ImageOrder,
): Promise<GalleryItem> {
  const exchange: Exchange = { isSent: false };
  const failed = (error: string): GalleryItem => ({ ...item, status: "failed", error });
  let bytes: Uint8Array;
  try {
    await prepareOutputFolder(order.folder, order.workspace);
    // A start after a crash has to know that this picture may have been charged.
    await host.saved();
    const answer = await order.ask((diagnostic) => {
      exchange.isSent = true;
      if (diagnostic.phase === "http") exchange.status = diagnostic.status;
      order.log(diagnostic);
    });
    bytes = await checkedImage(answer);
  } catch (error) {
    return failed(failureText(host.preferences.language, error, exchange));
  }

  const store = async (): Promise<GalleryItem> => {
    const path = await writeImage(order, bytes);
    return { ...item, path, label: basename(path), status: "completed" };
  };
  return store().catch((error) => {
    void host.paidWork.track(storeLater(host, store, order.onStoredLater));
    return failed(unwrittenText(host.preferences.language, errorMessage(error)));
  });
}

async function checkedImage({ bytes, url }: ProviderImageResult): Promise<Uint8Array> {
  if (!bytes && url) throw new Error(`Image provider returned URL without inline bytes: ${url}`);
  if (!bytes || !imageTypeOf(bytes)) throw new Error("Image provider did not return image bytes.");
  await inspectImage(bytes).catch((error) => {
    throw new Error(`Image provider returned a damaged image: ${errorMessage(error)}`);
  });
  return bytes;
}

async function writeImage({ folder, filename }: ImageOrder, bytes: Uint8Array): Promise<string> {
  // The folder may have been cleaned away during the wait.
  await mkdir(folder, { recursive: true });
  const path = join(folder, filename());
  await createFileAtomic(path, bytes);
  return path;
}

async function storeLater(
  host: CorvantaBackendHost,
  store: () => Promise<GalleryItem>,
  onStored: (item: GalleryItem) => void,
): Promise<void> {
  for (;;) {
    await wait(RETRY_MS, undefined, { ref: false });
    if (host.disposed) return;
    // The user has been told why the disk refuses it.
    const stored = await store().catch(() => null);
    if (stored) return onStored(stored);
  }
}
