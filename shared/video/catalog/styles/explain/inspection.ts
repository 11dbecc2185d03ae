/*
 * Gathers eight styles that scan, lock on to or mark up something on screen. The marks are staged,
 * not computed: the family promises no detection, so the notes and findings are the texts given in
 * each entry. cards() arranges the styles in seven groups, and the family object adds the traits
 * they share.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * Users see the limitation, so it has to stay true for each style: a mark's place does not depend
 * on what the picture shows. A sample text should therefore suit any picture, as "注意这里" does.
 */
export const inspection: MotionFamily = {
  id: "inspection",
  name: bilingual("扫描标注", "Scan and annotate"),
  fit: bilingual("适合检查问题、核验结果和指出重点", "For inspecting, verifying and pointing things out"),
  limitation: bilingual("标注的位置是固定的，不会识别图片内容", "Marks are at fixed places; nothing is detected"),
  role: "proof",
  energy: "calm",
  tempo: "steady",
  durationInFrames: 120,
  intent: "inspect review verify evidence problem issue error 检查 检测 核验 问题 错误 标注 安全",
  subject: "screenshot scan annotation 截图 扫描 标注",
  character: "precise technical credible 精准 专业 可信",
  risks: "playful 活泼",
  // What is inspected differs by entry. scan-bracket-sweep and freeze-annotate take one picture,
  // three styles take one screen, and reticle-lock-on, brake-reticle-lock and checklist-verify
  // bring none, so they need no material from the user. scanline-annotate-focus is the one entry
  // without a title, since its three notes say it all; checklist-verify has both a title and four
  // checks, which pass in the order listed.
  cards: () => [
    [
      style(
        "reticle-lock-on",
        "forest",
        "准星锁定",
        ["准星游走、收紧，锁定目标", "A reticle roams, tightens and locks on"],
        { title: "目标已锁定" },
      ),
      style(
        "brake-reticle-lock",
        "carbon",
        "急停锁定",
        ["飞速滚动的日志急停在一行上", "A racing log brakes on one line"],
        { title: "发现异常：请求超时" },
      ),
    ],
    [
      style(
        "scan-bracket-sweep",
        "ocean",
        "取景扫描",
        ["扫描线在四角括号里来回移动", "A beam sweeps inside four brackets"],
        { title: "正在识别", pictures: 1 },
      ),
    ],
    [
      style(
        "scanline-annotate-focus",
        "snow",
        "扫描批注",
        ["扫描线经过之处弹出批注", "Notes pop up where the scanline has passed"],
        { items: ["指标正常", "趋势向好", "需要关注"], screens: 1 },
      ),
    ],
    [
      style(
        "scanline-assemble-flyin",
        "night",
        "扫描成形",
        ["线框被扫描线变成真实界面", "A scanline turns a wireframe into the screen"],
        { title: "生成中", screens: 1 },
      ),
    ],
    [
      style(
        "freeze-annotate",
        "sun",
        "定格圈注",
        ["画面定格，圈出重点", "The picture freezes and the point is circled"],
        { title: "注意这里", pictures: 1 },
      ),
    ],
    [
      style("loupe-inspect", "lilac", "放大镜", ["放大镜滑过界面，看清细节", "A loupe glides over the screen"], {
        title: "细节经得起放大",
        screens: 1,
      }),
    ],
    [
      style("checklist-verify", "mint", "逐项核验", ["检查项一条条转为通过", "Checks pass one after another"], {
        title: "上线前检查",
        items: ["依赖安全", "单元测试", "性能预算", "无障碍"],
      }),
    ],
  ],
};
