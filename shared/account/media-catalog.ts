import type { VelmoraMediaModel } from "./media-models.ts";

/** The estimated price of one image at each resolution. */
export interface VelmoraTierQuote {
  kind: "base_estimate";
  currency: "USD";
  tiers: Record<"1K" | "2K" | "4K", number>;
}

/** What an API key may generate, and whether it can pay for it. */
export interface VelmoraMediaCatalog {
  models: (VelmoraMediaModel & { availability: "catalog"; quote: VelmoraTierQuote | null })[];
  account: { id: string; name: string | null } | null;
  /** An account that pays nothing through the gateway has none. */
  balance: { currency: string; amount: number } | null;
  availability: "available" | "unavailable";
  pricingVersion?: string;
}
