// Part of every start: the notices of finished shots and films open without the studio.
import { joinAttention } from "../../approvals/attention/studios/studios.ts";
import type { PageServices } from "../panel.ts";

export function startDrama(page: PageServices): void {
  joinAttention({
    loadDramaResult: async (target) => (await import("./noticed-result.ts")).loadDramaResult(page, target),
  });
}
