/**
 * Raises articles whose folder or lesson number fits the wording of the query. The query is
 * examined once, and the function that comes back is then applied to one article id after another.
 */
const folderBoosts = [
  { asks: /我是什么身份|我是谁|我的身份|偏好|沟通方式|输出格式|记住我/i, folder: "00_profile/", boost: 0.42 },
  { asks: /最近|决定|决策|下一步|接下来|继续|lesson几/i, folder: "20_decisions/", boost: 0.32 },
  { asks: /课程|修读|项目|major project|公司|company/i, folder: "10_projects/", boost: 0.14 },
];
const LESSON_BOOST = 0.45;

/** Returns how much the query favours an article for where it lies. */
export function intentBoost(query: string): (articleId: string) => number {
  const asked = folderBoosts.filter(({ asks }) => asks.test(query));
  const lesson = /lesson\s*(\d+)/i.exec(query)?.[1];
  return (articleId) => {
    const id = articleId.toLowerCase();
    const isLesson = lesson !== undefined && id.replace(/\s/g, "").includes(`lesson${lesson}`);
    // Only the first matching folder counts, but a lesson adds to it: "lesson 3 项目" gives
    // "10_projects/lesson 3" 0.14 + 0.45 = 0.59.
    return (asked.find(({ folder }) => id.startsWith(folder))?.boost ?? 0) + (isLesson ? LESSON_BOOST : 0);
  };
}
