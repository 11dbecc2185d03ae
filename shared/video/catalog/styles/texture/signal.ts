/*
 * Describes the glitch, decoding and waveform motions as an intense, fast family meant to open a
 * video. The descriptive fields are set at load, and `cards` produces the styles in groups that
 * share a technique, such as two kinds of tearing or two kinds of scrambled text. The waveforms
 * take no audio input: their samples hold only titles, subtitles and pictures.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * `role`, `energy` and `tempo` are single words, while the search fields hold many words in one
 * string. Keep the words in `risks`, such as warm and gentle, out of `character`, which describes
 * the opposite mood.
 */
export const signal: MotionFamily = {
  id: "signal",
  name: bilingual("故障与信号", "Glitch and signal"),
  fit: bilingual("适合科技、音频和赛博风格的内容", "For tech, audio and cyber looks"),
  limitation: bilingual("波形是绘制的，不跟随真实的声音", "Waveforms are drawn; they follow no real sound"),
  role: "hook",
  energy: "intense",
  tempo: "fast",
  durationInFrames: 120,
  intent: "tech security audio podcast voice hacker 科技 安全 音频 播客 语音 解码",
  subject: "glitch waveform signal 故障 波形 信号",
  character: "cyber futuristic edgy 赛博 未来 酷炫",
  risks: "warm gentle 温暖 柔和",
  // `glitch-cycle` needs `items` because it moves between words, and their order tells the story:
  // SYSTEM, REBOOT, ONLINE. The other styles act on one title. `pictures: 1` appears where an
  // image is part of the effect, as the frame that tears or the cover inside the ring.
  cards: () => [
    [
      style(
        "glitch-cycle",
        "night",
        "故障换词",
        ["词语在色散和撕裂中切换", "Words change through tears and color splits"],
        { items: ["SYSTEM", "REBOOT", "ONLINE"] },
      ),
      style(
        "glitch-displace",
        "plum",
        "画面撕裂",
        ["画面被切成横条，错位后复原", "The picture tears into strips and recovers"],
        { title: "信号接入", pictures: 1 },
      ),
    ],
    [
      style(
        "scramble",
        "sun",
        "乱码归位",
        ["乱码从左到右落定成标题", "Noise settles into the title from left to right"],
        { title: "DECODED" },
      ),
      style(
        "scramble-decode",
        "forest",
        "矩阵解码",
        ["满屏字符中解出一行密文", "One line is decoded in a wall of characters"],
        { title: "ACCESS GRANTED" },
      ),
    ],
    [
      style(
        "oscilloscope-stream",
        "ocean",
        "示波器",
        ["发光的波形在刻度屏上流动", "A glowing trace streams over a graticule"],
        { title: "实时监测", subtitle: "延迟 12 ms" },
      ),
    ],
    [
      style("voice-waveform-live", "blush", "语音波形", ["声波随播放进度起伏", "A waveform moves with the playhead"], {
        title: "听见好想法",
        subtitle: "播客 · 第 12 期",
      }),
      style("radial-spectrum", "night", "环形频谱", ["频谱绕着封面跳动", "A spectrum dances round the cover"], {
        title: "正在播放",
        pictures: 1,
      }),
    ],
    [
      style(
        "spectrum-morph-ui",
        "carbon",
        "频谱成图",
        ["跳动的电平渐渐稳定成图表", "Dancing levels settle into a chart"],
        { title: "把声音变成洞察" },
      ),
    ],
    [
      style(
        "misregistration-hit",
        "paper",
        "套色错位",
        ["几层油墨撞开，再对齐", "Ink plates jolt apart and register again"],
        { title: "PRINT" },
      ),
    ],
  ],
};
