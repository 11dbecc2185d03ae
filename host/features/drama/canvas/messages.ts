/** Of a node whose paid image may still arrive. */
export const UNCONFIRMED_IMAGE = "原任务结果尚未确认，请保留原任务记录并恢复；请勿重复生成。";
