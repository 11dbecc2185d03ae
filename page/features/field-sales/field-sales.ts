import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { FieldSalesOverview } from "../../../shared/field-sales/customer-pages.ts";
import { createSignal } from "../../../shared/signal.ts";
import type { PanelServices } from "../panel.ts";
import { createDataRevisionGuard } from "./data-revision.ts";
import type { MapLoader } from "./map/load-sdk.ts";

export type FieldSalesTab = "plan" | "roster" | "map" | "settings";

/** What the tabs share: the way to the host, the one frame with the maps, and the data as last read. */
export class FieldSales {
  readonly page: PanelServices;
  readonly api: CorvantaApi;
  readonly maps: MapLoader;
  readonly dataRevisionGuard = createDataRevisionGuard();
  /** All customers are about to be deleted or replaced. */
  readonly replacing = createSignal();
  readonly draw: () => void;
  readonly showTab: (tab: FieldSalesTab) => void;
  tab: FieldSalesTab = "plan";
  /** Undefined until it has been read, null if that failed. */
  data: FieldSalesOverview | null | undefined;

  constructor(page: PanelServices, maps: MapLoader, draw: () => void, showTab: (tab: FieldSalesTab) => void) {
    this.page = page;
    this.api = page.api;
    this.maps = maps;
    this.draw = draw;
    this.showTab = showTab;
  }

  get hasCustomers(): boolean {
    return Boolean(this.data?.totals.accounts);
  }

  /** Shows data that has just been read. */
  applyFieldSalesData(data: FieldSalesOverview): void {
    this.data = data;
    this.draw();
  }

  /**
   * Reads the data for every tab. Resolves to undefined if the data has changed meanwhile; the change brings a read of its
   * own. A failure is shown in the summary and handed to `onFailure`.
   */
  async refreshFieldSalesSummary(onFailure?: (error: unknown) => void): Promise<FieldSalesOverview | undefined> {
    const token = this.dataRevisionGuard.beginRequest();
    try {
      const data = await this.api.fsGetOverview();
      if (!this.dataRevisionGuard.isCurrent(token)) return;
      this.applyFieldSalesData(data);
      return data;
    } catch (error) {
      if (!this.dataRevisionGuard.isCurrent(token)) return;
      this.data = null;
      this.draw();
      onFailure?.(error);
    }
  }
}
