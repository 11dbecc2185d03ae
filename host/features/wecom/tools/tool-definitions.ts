/*
 * Builds the two tools through which the model reaches WeCom, one for reads and one for writes,
 * from the operation catalogue. The parameters are declared as a bare object, so the model learns
 * their names from the description, and a call still has to be validated when it arrives.
 */
import { type CatalogueTool, tool } from "../../../context/tools/tool-catalogue.ts";
import { describeWecomOperation, wecomOperations } from "../catalog/catalog.ts";
import type { WecomEffect } from "../catalog/operation-spec.ts";

const NOTATION =
  'Each line is an operation with its parameters. "?" marks an optional one: leave it out instead of sending null. One without a type is text. A time is "YYYY-MM-DD HH:MM:SS" in UTC+8, or in the timezone that the call gives; a new event lies in the future. Where both docid and url are optional, give exactly one.';

function wecomTool(effect: WecomEffect, purpose: string): CatalogueTool {
  // The effect in the catalogue alone decides which tool offers an operation. The enum and the
  // description both come from this list, so they can't drift apart.
  const specs = wecomOperations.filter((spec) => spec.effect === effect);
  // The name matters elsewhere: heldCalls accepts just wecom_read and wecom_write.
  return tool(`wecom_${effect}`, [purpose, NOTATION, ...specs.map(describeWecomOperation)].join("\n"), {
    operation: { type: "string", enum: specs.map(({ operation }) => operation) },
    parameters: { type: "object", description: "An object, even when empty." },
  });
}

export const createWecomTools = (): CatalogueTool[] => [
  wecomTool("read", "Read the user's WeCom (企业微信) data, when their current message names WeCom."),
  wecomTool(
    "write",
    "Change something in WeCom in the user's name, when their current message names WeCom and asks for it. The user approves each call. Every id must come from a wecom_read result or from the user's message; find people with contact.users.search. Read the result back, and never repeat a call whose outcome is unknown.",
  ),
];
