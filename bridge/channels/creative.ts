import type { SplatService } from "../../shared/creative/splat-service.ts";
import { request } from "../members.ts";

export const creativeMembers = {
  /** Where the page finds the service; null if there is none. */
  getSplatService: request<[], SplatService | null>("plugin:get-splat-service"),
};
