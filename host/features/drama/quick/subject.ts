// Makes films: of an episode at the user's word, and of a quick draft once all its videos are there.
import { dramaFilmMembers } from "../../../../bridge/channels/drama.ts";
import type { Subject } from "../../../subject.ts";
import { preparePromptCorvantaDramaDelivery } from "../delivery/prepare-delivery.ts";
import * as quick from "./operations.ts";

export interface DramaFilmState {
  /** Ends the media tools when the application quits. */
  readonly dramaFilmController: AbortController;
  /** The quick films whose videos are being ordered, by project. */
  readonly dramaQuickStarts: Map<string, Promise<void>>;
}

const operations = { ...quick, preparePromptCorvantaDramaDelivery };

export const dramaFilms: Subject<DramaFilmState, typeof operations> = {
  operations,
  createState: () => ({ dramaFilmController: new AbortController(), dramaQuickStarts: new Map() }),
  answer(door, host) {
    const saved =
      <Request, Result>(operation: (request: Request) => Promise<Result>) =>
      async (request: Request): Promise<Result> => {
        const result = await operation(request);
        await host.saved();
        return result;
      };
    door.answer(dramaFilmMembers, {
      startPromptCorvantaDramaQuickProduction: saved(host.startPromptCorvantaDramaQuickProduction),
      retryPromptCorvantaDramaQuickDelivery: saved(host.retryPromptCorvantaDramaQuickDelivery),
      preparePromptCorvantaDramaDelivery: saved((request) => host.preparePromptCorvantaDramaDelivery(request)),
    });
  },
  start: {
    dramaWork(host) {
      for (const { id, quickProduction } of host.promptCorvantaDramaProjects.projects) {
        if (quickProduction?.status === "assembling") void host.exportQuickProduction(id);
        else void host.reconcileQuickProduction(id);
      }
    },
  },
  dispose: { dramaWork: (host) => host.dramaFilmController.abort("host_disposed") },
};
