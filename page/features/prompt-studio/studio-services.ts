import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { createSignal, type Signal } from "../../../shared/signal.ts";
import { showToast } from "../../controls/floating/toasts.ts";
import type { PageServices } from "../panel.ts";
import { createPromptCorvantaAccountSync, type PromptCorvantaAccountSync } from "./account/account-sync.ts";
import {
  createPromptCorvantaMediaAccountAccess,
  type PromptCorvantaMediaAccountAccess,
} from "./account/media-account.ts";
import { createVelmoraMediaBilling, type VelmoraMediaBilling } from "./billing/media-billing.ts";

/** What the image and the video studio share: one of each for the window. */
export interface StudioServices {
  billing: VelmoraMediaBilling;
  /** Call its `suspend` and `resume` around a change of the account. */
  account: PromptCorvantaMediaAccountAccess;
  /** The account's favourites and its tasks on other devices. */
  accountSync: PromptCorvantaAccountSync;
  /** Whatever shows the account's work empties itself. */
  accountLeft: Signal<void>;
}

const services = new WeakMap<CorvantaApi, StudioServices>();

/** Created by whoever asks first: a tab, or the glue that tells of a change of the account. */
export function studioServices({ api }: Pick<PageServices, "api">): StudioServices {
  const existing = services.get(api);
  if (existing) return existing;
  const billing = createVelmoraMediaBilling(api);
  const accountLeft = createSignal<void>();
  const account = createPromptCorvantaMediaAccountAccess(api, () => {
    billing.reset();
    accountSync.reset();
    accountLeft.emit();
  });
  const accountSync = createPromptCorvantaAccountSync(api, {
    isAvailable: () => account.isCurrent(account.epoch()),
    notify: showToast,
  });
  const created = { billing, account, accountSync, accountLeft };
  services.set(api, created);
  return created;
}
