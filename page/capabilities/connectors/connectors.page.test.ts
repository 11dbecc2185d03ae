/*
 * Runs the connectors tab, and in two tests the WeCom panel alone, in a browser page against a
 * recorded host API. The tests press buttons by their visible Chinese names and read what the
 * dialog or the card then says. Single API methods can be replaced, often by a held request that
 * the test answers when it chooses, which makes the order of clicks, pushes and late answers
 * repeatable. After each test the tab is destroyed and the page emptied.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CloudflareConnectorSnapshot } from "../../../shared/publishing/cloudflare.ts";
import { type WecomConnectionSnapshot, wecomSnapshot } from "../../../shared/wecom/connection.ts";
import "../../styles/page.css";
import { connectedWecom, feishuSource, heldRequest, recordedServices } from "../recorded-services.fixture.ts";
import { type CapabilityConnectors, mountCapabilityConnectors } from "./connectors-tab.ts";
import { validHttpUrl } from "./mcp/http-address.ts";
import type { ConnectorsApi } from "./tab-state.ts";
import { mountWecomConnectionPanel } from "./wecom/wecom-panel.ts";

let connectors: CapabilityConnectors | undefined;

/**
 * Pass services in when their stored state has to differ from the start, because becoming visible
 * reads it at once. The returned api is the recorded one, without the changes.
 */
function show(changes: Partial<Record<keyof ConnectorsApi, unknown>> = {}, services = recordedServices()) {
  const callbacks = {
    onOpenCloudflare: vi.fn(),
    onOpenAgenda: vi.fn(),
    onUseFeishuDocs: vi.fn(),
    onRegistryChange: vi.fn(),
  };
  const root = document.body.appendChild(document.createElement("div"));
  connectors = mountCapabilityConnectors(root, { api: { ...services.api, ...changes } as ConnectorsApi, ...callbacks });
  connectors.setVisible(true);
  return { ...services, ...callbacks };
}

const dialog = page.getByRole("dialog");
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * The place to search is chosen anew for each name, since the click before may have opened or
 * closed the dialog. Names match exactly, so "连接" doesn't find "连接 Cloudflare".
 */
const press = async (...names: string[]) => {
  for (const name of names)
    await (document.querySelector("dialog[open]") ? dialog : page)
      .getByRole("button", { name, exact: true })
      .first()
      .click();
};
const says = (text: string) => expect.element(dialog).toMatchTextContent(text);

// The variable isn't reset, so after a test that mounts no tab an earlier one is destroyed a
// second time; destroy has to bear that.
afterEach(() => {
  connectors?.destroy();
  document.body.replaceChildren();
});

test("Cloudflare is connected with one of two accounts and disconnected again; Escape returns to the card", async () => {
  show();
  await press("Cloudflare", "连接 Cloudflare", "Personal");
  await says("已连接: Personal");
  // This button appears only if a capability needs permission, so the recorded account must lack
  // at least one.
  await expect.element(button("补充授权")).toBeEnabled();
  await press("断开", "确认断开");
  // The confirmation words its warning a little differently, so this text proves that the
  // disconnect went through and the dialog came back.
  await says("远端授权撤销尚未确认");
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Cloudflare")).toHaveFocus();
});

test("cancelling frees the Cloudflare dialog at once, and the abandoned authorization changes nothing", async () => {
  const authorization = heldRequest<CloudflareConnectorSnapshot>();
  const { api } = show({ cfConnectorConnect: authorization.request });
  await press("Cloudflare", "连接 Cloudflare");
  await expect.element(button("授权中")).toBeDisabled();
  await press("取消");
  // The answer arrives after the cancel and carries what a normal connect returns. If it were
  // still taken, the connect button would not be there.
  authorization.resolve(await api.cfConnectorConnect());
  await expect.element(button("连接 Cloudflare")).toBeEnabled();
});

test("a host without the connector authorizes through the configuration", async () => {
  // The message has to be the exact reason that readCloudflareState compares; another error would
  // be rethrown and the configuration never read.
  show({ cfConnectorGetState: () => Promise.reject(new Error("Cloudflare connector is unavailable.")) });
  await press("Cloudflare");
  // The configuration starts out unchecked. Connecting then goes through cfAuthorize, because
  // there is no snapshot.
  await says("尚未检查状态");
  await press("连接");
  await says("已连接");
});

test("an MCP server is added disabled and can be removed, and its address is taken only once", async () => {
  const { stored, onRegistryChange } = show();
  const add = async (address: string) => {
    await press("添加自定义 MCP");
    await page.getByLabelText("服务地址").click();
    await userEvent.keyboard(`${address}{Enter}`);
  };
  // The new server gets its name from the host, here "localhost", which the label of the remove
  // button repeats.
  await add("http://localhost:3000/mcp");
  await expect.poll(() => onRegistryChange.mock.calls.length).toBe(1);
  await press("移除 localhost");
  await expect.poll(() => stored.registry.servers).toEqual([]);
  await add("http://localhost:3000/mcp");
  // Three calls: the first add, the removal and the second add.
  await expect.poll(() => onRegistryChange.mock.calls.length).toBe(3);
  expect(stored.registry.servers).toMatchObject([
    { name: "localhost", url: "http://localhost:3000/mcp", enabled: false },
  ]);

  // It may also have arrived behind the tab's back.
  stored.registry.servers = [
    ...stored.registry.servers,
    { ...stored.registry.servers[0]!, url: "https://tools.example/" },
  ];
  stored.registry = { ...stored.registry };
  // Both are known addresses in another spelling. Scheme and host ignore case, 443 is the default
  // port of HTTPS, and an empty path equals "/".
  for (const known of ["HTTP://LOCALHOST:3000/mcp", "https://tools.example:443"]) {
    await add(known);
    await says("已存在使用该地址的连接器。");
    await expect.element(page.getByLabelText("服务地址")).toHaveValue(known);
    // Escape doesn't throw away typed text at once; discarding it has to be confirmed.
    await userEvent.keyboard("{Escape}");
    await button("放弃").click();
  }
  // Still the two from before, so neither spelling was stored.
  expect(stored.registry.servers).toHaveLength(2);
});

// Some rows break several rules and so fix their order. The third has a user name, a query and
// plain HTTP, and the credentials are reported; the fourth has a fragment and plain HTTP, and the
// fragment wins. A host that merely begins with "localhost" is refused, while the IPv6 loopback
// address passes.
test.each([
  [" ", "请输入服务地址。"],
  ["example.com", "请输入有效的 HTTPS 或 localhost 地址。"],
  ["http://me@example.com/?a", "服务地址不能包含凭据。"],
  ["http://example.com/#a", "服务地址不能包含查询参数或片段。"],
  ["http://localhost.example.com/", "请使用 HTTPS；仅 localhost 可使用 HTTP。"],
  ["http://[::1]:3000/mcp", undefined],
])("the address %j", (address, error) => expect(validHttpUrl(address).error).toBe(error));

test("Feishu counts as connected only on one account, and returns to its dialog after a disconnect", async () => {
  const services = recordedServices();
  // Both sources are there but on different accounts, so the dialog must still offer to connect.
  services.stored.connections = [feishuSource("feishu_calendar", { accountId: "other" }), feishuSource("feishu_task")];
  const { onUseFeishuDocs } = show({}, services);
  await press("飞书", "连接");
  await says("已连接 · 林晓");
  await page.getByText("连接与权限管理").click();
  await press("断开连接", "确认断开");
  await says("连接 飞书");
  await press("在飞书知识库中查找本季度的项目计划");
  // The example is handed on word for word, and just once.
  expect(onUseFeishuDocs.mock.calls).toEqual([["在飞书知识库中查找本季度的项目计划"]]);
});

test("checking a waiting Feishu authorization starts no second one", async () => {
  const services = recordedServices();
  services.stored.connections = [feishuSource("feishu_task", { state: "authorizing" })];
  const agendaConnectSource = vi.fn();
  show({ agendaConnectSource }, services);
  await press("飞书");
  // The waiting source vanishes before the check, which must end as a failure and not as a new
  // attempt.
  services.stored.connections = [];
  await press("检查连接状态");
  await says("连接失败");
  expect(agendaConnectSource).not.toHaveBeenCalled();
});

// The second and third rows share their code but expect different texts, so the first word of the
// message has to decide between them.
test.for([
  ["agenda.runtimeUnavailable AGENDA_RUNTIME_INSTALL_FAILED", "命令行客户端 1.0.56 或更新的版本"],
  ["agenda.permissionMissing AGENDA_SOURCE_DISCONNECTED", "飞书没有授予这项权限"],
  ["agenda.authorizationFailed AGENDA_SOURCE_DISCONNECTED", "连接失败"],
] as const)("a connect to Feishu that fails with %s says “%s”", async ([message, text]) => {
  show({ agendaConnectSource: () => Promise.reject(new Error(message)) });
  await press("飞书", "连接");
  await says(text);
  await expect.element(dialog.getByRole("button", { name: "重新连接", exact: true })).toBeEnabled();
});

test("a WeCom connection follows the pushes, beats an older read, and goes on behind a closed dialog", async () => {
  const read = heldRequest<WecomConnectionSnapshot>();
  const connect = heldRequest<WecomConnectionSnapshot>();
  // Neither the first read nor the connect is answered yet, so the push is the first news to
  // arrive.
  const { pushWecom } = show({ getWecomConnection: read.request, connectWecom: connect.request });
  await press("企业微信", "连接企业微信");
  pushWecom({ ...wecomSnapshot("waiting"), canOpenAuthorization: true });
  // The older read now says "disconnected". Had it won, the button pressed next would be gone.
  read.resolve(wecomSnapshot("disconnected"));
  await press("打开授权页面");
  await says("授权页面未能打开");
  await press("关闭");
  connect.resolve(connectedWecom);
  // The dialog is closed, so this is the card's status, brought up to date by the connect that
  // went on.
  await expect.element(page.getByText("已连接", { exact: true })).toBeVisible();
});

test("while WeCom disconnects no push brings the old state back; a failure keeps the confirmation", async () => {
  const services = recordedServices();
  services.stored.wecom = connectedWecom;
  const disconnect = heldRequest<WecomConnectionSnapshot>();
  // The first call is held and fails later; the second falls through to the recorded method and
  // succeeds.
  const disconnectWecom = vi.fn(services.api.disconnectWecom).mockImplementationOnce(disconnect.request);
  show({ disconnectWecom }, services);
  await press("企业微信");
  await page.getByText("连接与权限管理").click();
  await press("断开连接", "确认断开");
  // Pushed in the middle of the disconnect. Its text must not show up even after the disconnect
  // has failed.
  services.pushWecom(wecomSnapshot("waiting"));
  disconnect.reject(new Error("offline"));
  await says("未能断开连接，请重试。");
  expect(document.body.textContent).not.toContain("等待授权");
  // Can be pressed without opening anything again, which shows that the confirmation stayed.
  await press("确认断开");
  await expect.element(button("连接企业微信")).toBeEnabled();
});

test("a service that the host doesn't have says so, which is no failure; a failed read is one", async () => {
  const getMcpRegistry = vi.fn(recordedServices().api.getMcpRegistry);
  show({ hasFeishuClient: async () => false, getMcpRegistry });
  await press("飞书");
  await says(
    "连接飞书需要它的命令行客户端 1.0.56 或更新的版本。请把客户端的路径填入环境变量 CORVANTA_FEISHU_CLIENT，再重新启动 Corvanta。",
  );
  await press("关闭");
  await press("刷新连接状态");
  // The empty notice is in the page but hidden, and a query by role passes over hidden elements.
  expect(page.getByRole("alert").query()).toBeNull();
  // One of the four reads fails once, so the notice speaks of some connectors and not of the whole
  // refresh.
  getMcpRegistry.mockRejectedValueOnce(new Error("disk"));
  await press("刷新连接状态");
  await expect.element(page.getByRole("alert")).toMatchTextContent("部分连接器状态暂时无法刷新。");
});

test("the WeCom panel keeps a pushed failure's code over the rejection that follows it", async () => {
  const { api, pushWecom } = recordedServices();
  // The push names the cause and the rejection that follows has none, so the later event must not
  // replace the earlier one.
  const connectWecom = async () => {
    pushWecom({ ...wecomSnapshot("failed"), errorCode: "WECOM_AUTH_EXPIRED" });
    throw new Error("failed");
  };
  const panel = mountWecomConnectionPanel(document.body, { ...api, connectWecom });
  panel.setVisible(true);
  await press("连接企业微信");
  await expect.element(page.getByRole("alert")).toMatchTextContent("诊断代码 WECOM_AUTH_EXPIRED");
  panel.destroy();
});

test("only a click of its own cancels the connection, not the second half of a double click on Connect", async () => {
  const { api } = recordedServices();
  // Never answered, which keeps the panel connecting and its cancel button in place.
  const connectWecom = heldRequest<WecomConnectionSnapshot>().request;
  const disconnectWecom = vi.fn(api.disconnectWecom);
  const panel = mountWecomConnectionPanel(document.body, { ...api, connectWecom, disconnectWecom });
  panel.setVisible(true);
  await press("连接企业微信");
  const cancel = button("取消连接");
  await expect.element(cancel).toBeVisible();
  // A browser sends detail 2 with the second click of a double click. The real click that follows
  // counts as a first one.
  cancel.element().dispatchEvent(new MouseEvent("click", { detail: 2 }));
  expect(disconnectWecom).not.toHaveBeenCalled();
  await cancel.click();
  expect(disconnectWecom).toHaveBeenCalledOnce();
  panel.destroy();
});
