import { expect, onTestFinished, test } from "vitest";
import { createRequestChannels } from "../../desktop/checkout/pages/request-channels.ts";
import { startStandInGateway } from "../../dev/gateway/stand-in-gateway.ts";
import { useGatewayOrigin } from "../../shared/account/sites.ts";
import { createRequestDoor } from "../shell/requests/register.ts";
import { createTestFolder } from "../test-folder.fixture.ts";
import { startAccountHost } from "./account-host.fixture.ts";
import { answerAccountRequests } from "./account-requests.ts";

const page = { windowId: 1, isTopFrame: true, address: "corvanta-app://page/index.html" };

test("the page hears why its key was refused, and never the key", async () => {
  const gateway = await startStandInGateway();
  onTestFinished(() => gateway.close());
  useGatewayOrigin(gateway.origin);
  const { channels, answer } = createRequestChannels();
  const door = createRequestDoor(channels, () => true);
  answerAccountRequests(door, startAccountHost(createTestFolder()));

  const credential = { apiKey: "sk-corvanta-another-key", siteId: "production" };
  expect(await answer(page, "account:connect-account", [credential])).toEqual({
    failure: 'Error: CORVANTA_ACCOUNT_ERROR:{"code":"invalid_api_key","supportId":"request-1"}',
  });
  expect(await answer(page, "account:refresh-account-models", [])).toEqual({
    failure: 'Error: CORVANTA_ACCOUNT_ERROR:{"code":"credential_corrupt"}',
  });
});
