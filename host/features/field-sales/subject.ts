/*
 * Joins field sales to the host as one subject, which bundles its operations, the making of its
 * state, the saving and restoring of its settings, and the answering of its requests. The state is
 * built from the host's options: records and Feishu drafts share one data folder, while the map
 * keys go to a file in the credentials folder. On start, the recovery of an interrupted Feishu
 * apply is set going without being waited for.
 */
import { join } from "node:path";
import { createSerialQueue, type SerialQueue } from "../../../shared/serial-queue.ts";
import { noSecureStorage } from "../../core/storage/secret-box.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { createFieldSalesFeishuDraftStore, type FieldSalesFeishuDraftStore } from "./feishu/draft-store.ts";
import {
  createProviderFieldSalesFeishuPlanExtractor,
  type FieldSalesFeishuPlanExtractor,
} from "./feishu/extraction.ts";
import * as operations from "./operations.ts";
import { RecordsInTurn } from "./records-in-turn.ts";
import { answerFieldSalesRequests } from "./requests.ts";
import { AmapKeyFile, noKeys } from "./settings/amap-key-file.ts";
import {
  type FieldSalesPlaces,
  restoreFieldSalesConfig,
  storedFieldSalesConfig,
} from "./settings/field-sales-settings.ts";
import { type AmapKeys, createOfficialAmapKeyReader } from "./settings/map-keys.ts";

export interface FieldSalesState {
  readonly fieldSalesRecords: RecordsInTurn;
  /** One import from a document at a time, its reading included. */
  readonly enqueueFieldSalesWrite: SerialQueue;
  readonly fieldSalesFeishuDrafts: FieldSalesFeishuDraftStore;
  /**
   * Not readonly, unlike the records and the drafts: it can be replaced after creation, so read it
   * from the state at each use instead of keeping a copy.
   */
  fieldSalesFeishuPlanExtractor: FieldSalesFeishuPlanExtractor;
  fieldSalesPlaces: FieldSalesPlaces;
  readonly amapKeyFile: AmapKeyFile;
  /** From an older document, while there is no secure storage to move them to. */
  unsealedAmapKeys: AmapKeys;
  readonly readOfficialAmapKeys: () => Promise<AmapKeys | null>;
  /** Asks the relay for the map service. */
  amapRelayFetchImpl: typeof fetch;
}

/**
 * The extractor gets a function instead of the provider service itself, so the service is looked
 * up when it is needed and not while the state is still being built.
 */
function createFieldSalesState(host: Host): FieldSalesState {
  const { storageLayout, secretBox = noSecureStorage } = host.options;
  // Without a storage layout everything falls under the host's storage root: for a root of /data,
  // the records go to /data/field-sales, the state folder is /data/field-sales/state and the key
  // file is /data/credentials/field-sales-amap.json.
  const fieldSalesDataRoot = storageLayout?.pluginRoot("field-sales") ?? join(host.storageRoot, "field-sales");
  const credentials = storageLayout?.userCredentialRoot() ?? join(host.storageRoot, "credentials");
  return {
    fieldSalesRecords: new RecordsInTurn(fieldSalesDataRoot),
    enqueueFieldSalesWrite: createSerialQueue(),
    fieldSalesFeishuDrafts: createFieldSalesFeishuDraftStore(fieldSalesDataRoot),
    fieldSalesFeishuPlanExtractor: createProviderFieldSalesFeishuPlanExtractor(() => host.providerService),
    fieldSalesPlaces: { origins: [], defaultOriginId: null },
    amapKeyFile: new AmapKeyFile(join(credentials, "field-sales-amap.json"), secretBox),
    unsealedAmapKeys: noKeys,
    readOfficialAmapKeys: createOfficialAmapKeyReader({
      env: process.env,
      applicationFolder: join(import.meta.dirname, "../../.."),
      stateFolder: storageLayout?.pluginStateRoot("field-sales") ?? join(fieldSalesDataRoot, "state"),
    }),
    amapRelayFetchImpl: fetch,
  };
}

export const fieldSales: Subject<FieldSalesState, typeof operations> = {
  operations,
  createState: createFieldSalesState,
  save: { fieldSalesConfig: storedFieldSalesConfig },
  restore: restoreFieldSalesConfig,
  answer: answerFieldSalesRequests,
  start: {
    // The promise isn't awaited, so a long recovery doesn't hold up the start. Its failure must be
    // caught here, or it would become an unhandled rejection; it goes to the debug log if the host
    // has one.
    others(host) {
      // Left alone, the next edit would make an interrupted import look like neither state, and block all later ones.
      host.recoverFieldSalesFeishuApply().catch((error) => {
        host.options.writeDebugLog?.(`Field Sales records could not be recovered: ${error}`);
      });
    },
  },
};
