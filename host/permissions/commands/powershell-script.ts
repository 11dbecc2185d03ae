// Models often wrap their script in a call of PowerShell, though the host runs it in PowerShell anyway.

/** The script of a "powershell -Command …" line; any other text as it is. An encoded command is never unwrapped. */
export function normalizePowerShellCommand(raw: string): string {
  const text = raw.trim();
  if (!/^(?:powershell|pwsh)(?:\.exe)?\b/i.test(text) || /\s-(?:e|enc|encodedcommand)\b/i.test(text)) return raw;
  const [, rest = ""] = /\s-(?:command|c)\b\s*(.*)/is.exec(text) ?? [];
  const script = unquotePowerShellScript(rest);
  return script.trim() ? script : raw;
}

export function unquotePowerShellScript(script: string): string {
  const text = script.trim();
  if (/^".*"$/s.test(text)) return text.slice(1, -1).replace(/[`\\]"/g, '"');
  if (/^'.*'$/s.test(text)) return text.slice(1, -1).replaceAll("''", "'");
  return text;
}
