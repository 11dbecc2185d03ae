// The creative panels work in the page. The host only tells it where their service is.
import { creativeMembers } from "../../../bridge/channels/creative.ts";
import gateway from "../../../resources/gateway.json" with { type: "json" };
import type { SplatService } from "../../../shared/creative/splat-service.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";

export interface CreativeState {
  /** Of the stand-in that the page was told of. */
  readonly practiceSplatAddresses: Set<string>;
}

const operations = { getSplatService };

export const creative: Subject<CreativeState, typeof operations> = {
  operations,
  createState: () => ({ practiceSplatAddresses: new Set() }),
  answer: (door, host) => door.answer(creativeMembers, { getSplatService: host.getSplatService }),
  pageOrigins: (host) => [gateway.splatService.apiBaseUrl, ...host.practiceSplatAddresses],
};

/** The real service, else a checkout's stand-in, which the page may reach from then on. */
async function getSplatService(host: CorvantaBackendHost): Promise<SplatService | null> {
  if (gateway.splatService.apiBaseUrl) return gateway.splatService;
  const { standIns } = host.options;
  if (!standIns?.has("splatService")) return null;
  const settings = { ...gateway.splatService, ...(await standIns.settingsOf("splatService")) };
  host.practiceSplatAddresses.add(settings.apiBaseUrl);
  return settings;
}
