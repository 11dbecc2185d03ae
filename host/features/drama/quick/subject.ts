// Makes films: of an episode at the user's word, and of a quick draft once all its videos are there.
import { dramaFilmMembers } from "../../../../bridge/channels/drama.ts";
import type { DramaDeliveryRequest } from "../../../../shared/drama/requests.ts";
import { ifSavable } from "../../../core/storage/when-saved.ts";
import type { Subject } from "../../../subject.ts";
import { removeInterruptedExports } from "../delivery/export-film.ts";
import { preparePromptCorvantaDramaDelivery } from "../delivery/prepare-delivery.ts";
import { watchDramaOrders } from "../shots/cancel-shot.ts";
import * as quick from "./operations.ts";

/**
 * Created anew by `createState` and reached through the host: `dispose` aborts the controller, and
 * the paid videos that `restoreTake` fetches listen to the same signal.
 */
export interface DramaFilmState {
  /** Ends the media tools when the application quits. */
  readonly dramaFilmController: AbortController;
  /** The quick films whose videos are being ordered, by project. */
  readonly dramaQuickStarts: Map<string, Promise<void>>;
}

/**
 * The delivery operation comes from another folder and is joined here, so that the subject offers
 * it beside the quick ones. As the later key wins, an export of the same name in `operations.ts`
 * would be hidden.
 */
const operations = { ...quick, preparePromptCorvantaDramaDelivery };

export const dramaFilms: Subject<DramaFilmState, typeof operations> = {
  operations,
  // A function rather than a value, because an aborted controller can't be used again: each call
  // gives a fresh one.
  createState: () => ({ dramaFilmController: new AbortController(), dramaQuickStarts: new Map() }),
  // Only the start passes `watchDramaOrders`, as it can put new video jobs into the queue that may
  // have to be cancelled again.
  answer(door, host) {
    door.answer(dramaFilmMembers, {
      startPromptCorvantaDramaQuickProduction: ifSavable(host, host.startPromptCorvantaDramaQuickProduction, () =>
        watchDramaOrders(host),
      ),
      retryPromptCorvantaDramaQuickDelivery: ifSavable(host, host.retryPromptCorvantaDramaQuickDelivery),
      preparePromptCorvantaDramaDelivery: ifSavable(host, (request: DramaDeliveryRequest) =>
        host.preparePromptCorvantaDramaDelivery(request),
      ),
    });
  },
  start: {
    dramaWork(host) {
      // Not awaited, and a failure is only logged, so that leftovers that can't be removed don't
      // keep the projects below from being picked up.
      removeInterruptedExports(host.storageRoot).catch((error) => console.warn("[drama]", error));
      for (const { id, quickProduction } of host.promptCorvantaDramaProjects.projects) {
        // A film that was being assembled is exported again. Any other project goes to
        // `reconcileQuickProduction`, even one without a quick production, so that method has to
        // cope with having nothing to do.
        if (quickProduction?.status === "assembling") void host.exportQuickProduction(id);
        else void host.reconcileQuickProduction(id);
      }
    },
  },
  dispose: { dramaWork: (host) => host.dramaFilmController.abort("host_disposed") },
};
