import gateway from "../../resources/gateway.json" with { type: "json" };

/** Where the files of the sample also lie online, with a slash at its end; empty while the settings name no place. */
export const TUTORIAL_MEDIA_ADDRESS: string = gateway.dramaTutorialMedia;

/** The story that the tutorial shows. Its files ship with the application, under the names in `resources/drama-tutorial/manifest.json`. */
export const DRAMA_TUTORIAL_SAMPLE = {
  title: "空城",
  brief: "瑞克在一间废弃的医院里醒来，走廊空无一人。他沿着还亮着的灯走向出口，想弄清这里发生了什么。",
  characterImage: "rick.jpg",
  sceneImage: "hospital.jpg",
  finalVideo: "film.mp4",
  shots: [
    {
      title: "病房苏醒",
      prompt: "清晨的废弃病房，冷色自然光从左侧窗户照进来。瑞克从病床上慢慢坐起，望向窗外。镜头缓慢推近。",
      poster: "shot-1.jpg",
    },
    {
      title: "空荡走廊",
      prompt: "昏暗的医院走廊，顶灯忽明忽暗，一辆轮椅翻倒在墙边。瑞克背对镜头，独自走向尽头的亮光。镜头缓慢跟随。",
      poster: "shot-2.jpg",
    },
    {
      title: "走向出口",
      prompt: "出口的双开门被推开，暖光照进大厅。瑞克走到门口停下，回头看向身后的黑暗。镜头缓慢推近。",
      poster: "shot-3.jpg",
    },
  ],
};
