/*
 * Offers the motions for a brand's opening or sign-off, in which the logo shrinks, settles or is
 * orbited as one piece. The family's traits are constant values, and `cards` builds the styles
 * when asked. Nearly all samples switch on a logo and add a brand name or closing line as the
 * title.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The role is "outro" although `fit` and `intent` also name openings, so a search for an intro can
 * still share words with this family.
 */
export const brand: MotionFamily = {
  id: "brand",
  name: bilingual("品牌标志", "Logo and brand"),
  fit: bilingual("适合片头片尾的品牌亮相", "For a brand's opening or sign-off"),
  limitation: bilingual("标志整体运动，不会拆解它的笔画", "The logo moves as a whole; its strokes are not animated"),
  role: "outro",
  energy: "calm",
  tempo: "steady",
  durationInFrames: 120,
  intent: "brand logo intro outro identity ending 品牌 标志 片头 片尾 落版",
  subject: "logo wordmark 标志 字标",
  character: "clean confident premium 简洁 大气 高级",
  risks: "data chart 数据",
  // `title-demote-to-label` is the exception without `logo: true`: its title shrinks to a label
  // and the subtitle becomes the message, so both texts are needed. In the wordmark lockup, the
  // title is the wordmark that stands beside the logo.
  cards: () => [
    [
      style(
        "logo-shrink-wordmark-lockup",
        "snow",
        "标志落版",
        ["满屏的标志缩小，与字标并排", "A full-frame logo shrinks beside its wordmark"],
        { title: "Northwind", subtitle: "让好想法发生", logo: true },
      ),
      style(
        "white-flash-logo-simplify-cut",
        "carbon",
        "闪白化简",
        ["纷繁的图形在一次闪白后只剩标志", "After a flash only the logo is left"],
        { title: "少，即是多", logo: true },
      ),
    ],
    [
      style(
        "brand-ink-open",
        "ember",
        "品牌色开场",
        ["品牌色层层涌开，托出标志", "Brand colors well up around the logo"],
        { title: "晨光咖啡", logo: true },
      ),
    ],
    [
      style(
        "brand-frame-snap",
        "forest",
        "标志定框",
        ["辅助线从四边合拢，卡住标志", "Guides snap in around the logo"],
        { title: "EVERGREEN", logo: true },
      ),
      style("logo-orbit-outro", "night", "星轨片尾", ["小行星绕着标志运行", "Small planets orbit the logo"], {
        title: "下次见",
        subtitle: "our-studio.com",
        logo: true,
      }),
    ],
    [
      style(
        "title-demote-to-label",
        "sun",
        "标题退为眉题",
        ["大标题缩到角落，把舞台让给正文", "The title shrinks to a label above the message"],
        { title: "我们的使命", subtitle: "让创作没有门槛" },
      ),
    ],
  ],
};
