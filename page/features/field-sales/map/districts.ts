import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { t } from "../texts.ts";
import { AMAP_HOST, type AmapSdk } from "./load-sdk.ts";
import { parseDistrictSdkResult, type RegionAnswer, readCenter, readSubRegions } from "./regions.ts";

const DISTRICT_TIMEOUT_MS = 10_000;

/** Resolves to null if the relay has no answer, so that the map's script is asked. */
export async function fetchDistrictViaRelay(
  api: Pick<CorvantaApi, "amapDistrict">,
  adcode: string,
): Promise<RegionAnswer | null> {
  try {
    const answer = await api.amapDistrict({ keyword: adcode, subdistrict: 1, extensions: "base" });
    if (!answer.ok) return null;
    return { center: readCenter(answer.district?.center), subs: readSubRegions(answer.subdistricts) };
  } catch (error) {
    console.warn("[field-sales] amapDistrict relay 调用异常，回退到 SDK", error);
    return null;
  }
}

/**
 * Throws the reason in words for the user. A search that takes long calls `onTimeout`, and may still be answered: the map's
 * script queues its searches when the network is slow.
 */
export async function searchDistrictSdk(
  sdk: AmapSdk,
  adcode: string,
  onTimeout: (reason: string) => void,
): Promise<RegionAnswer> {
  const timer = setTimeout(() => {
    console.warn("[field-sales] AMap DistrictSearch 超时未回调", adcode);
    onTimeout(t("districtTimeout", { host: AMAP_HOST }));
  }, DISTRICT_TIMEOUT_MS);
  try {
    const { status, result } = await sdk.call("searchDistrict", adcode);
    console.info("[field-sales] DistrictSearch 回调", adcode, status, result);
    if (status === "complete") return parseDistrictSdkResult(result);
    throw new Error(t("districtRefused", { status }));
  } finally {
    clearTimeout(timer);
  }
}
