/*
 * Passes on the WeCom part of the gateway settings, unchanged.
 */
import settings from "../../resources/gateway.json" with { type: "json" };

export const wecomHosts = settings.wecom;
