// What the practice partner does when it is asked about WeCom's to-dos: it lists them, or deletes the first.
import type { GatewayFeature } from "./routes.ts";

const call = (name: string, operation: string, parameters = {}) => ({
  toolCalls: [{ name, input: { operation, parameters } }],
});

export const wecom: GatewayFeature = {
  // The number of results tells how far the conversation is: none asks for the list, one leads to
  // the answer or the deletion, and two to the report on the deletion.
  reply(prompt, results, { tools }) {
    const asksForTodos = /wecom|企业微信|企微/i.test(prompt) && /to-?do|待办/i.test(prompt);
    if (!asksForTodos || !tools.some(({ name }) => name === "wecom_read")) return null;
    // Positions are enough to tell the results apart, because the list is always requested before
    // the deletion.
    const [listed, deleted] = results;
    if (!listed) return call("wecom_read", "todo.list");
    const todos = [...listed.matchAll(/"todo_id":"(.*?)".*?"title":"(.*?)"/g)];
    const [, todo_id, title] = todos[0] ?? [];
    const isChinese = /\p{Script=Han}/u.test(prompt);
    if (!todo_id) return { text: isChinese ? "没有读到待办。" : "I could read no to-dos." };
    if (!/delete|删/i.test(prompt)) return { text: todos.map(([, , name]) => `- ${name}`).join("\n") };
    if (!deleted) return call("wecom_write", "todo.delete", { items: [{ todo_id }] });
    if (!deleted.includes('"succeeded"')) return { text: isChinese ? "待办没有删除。" : "The to-do was not deleted." };
    return { text: isChinese ? `已删除待办“${title}”。` : `Deleted the to-do “${title}”.` };
  },
};
