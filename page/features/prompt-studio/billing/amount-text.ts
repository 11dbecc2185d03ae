const SMALLEST = 0.00000001;
const symbols: Readonly<Record<string, string>> = { USD: "$", CNY: "¥" };
const number = new Intl.NumberFormat("zh-CN", { minimumFractionDigits: 2, maximumFractionDigits: 8 });

/** Another currency than "USD" and "CNY" follows the number; an empty one adds nothing. */
export function formatBillingAmount(amount: number, currency: string): string {
  const text = amount > 0 && amount < SMALLEST ? "<0.00000001" : number.format(amount);
  const symbol = symbols[currency];
  return symbol ? symbol + text : `${text} ${currency}`.trimEnd();
}
