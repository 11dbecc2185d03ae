// The styles' sample texts in both languages. Their posters show them as the catalog has them.

/** Figures, keys and code read alike in both, and aren't listed. */
const PAIRS = `
一处搞定 = All in one place | 实时协作 = Live editing | 版本历史 = History | 自动备份 = Backups | 开放接口 = Open API
焕新 = Renewed | 百种可能 = Many ways | 换个视图 = Another view | 本周精选 = Picks of the week | 500+ 模板 = 500+ templates
触达每个人 = Reach everyone | 找到节奏 = Find your rhythm | 设计 = Design | 开发 = Code | 测试 = Test | 发布 = Release

向远方出发 = Set out | 再近一点 = Come closer | 看见全局 = See it all | 全新工作台 = A new workbench | 就是这里 = Right here
今日待办 = Today's tasks | 回到正轨 = Back on track | 这一刻 = This moment | 即刻起飞 = Take off now | 每处细节 = Every detail
一路顺畅 = Smooth all the way | 从这里开始 = Start here

弹起来 = BOUNCE | 好的设计 = Good design | 自己会说话 = speaks for itself | 渐入佳境 = Better and better
慢慢清晰 = Coming into focus | 地平线 = HORIZON | 二〇二七 春夏系列 = Spring and summer 2027 | 春日来信 = Dear spring
春天寄来的信 = A LETTER FROM SPRING | 千变万化 = VARIABLE | 全力以赴 = All in
FRESH EVERY DAY · 每日新鲜 · = FRESH EVERY DAY · MADE TODAY · | 灵感 = Ideas | 创造 = Create | 想象 = Imagine | 构建 = Build
探索 = Explore | 上线 = Ship | 连接 = Connect | 野性 = WILD | 出发 = GO | 进入新世界 = into a new world
智能，无处不在 = Smart everywhere | 智慧随行 = Intelligence, everywhere | 把每一个想法 = Let every idea
都唱成作品 = become a song | 让世界听见 = for all to hear

季度营收 = Revenue by quarter | 城市榜单 = Cities | 上海 = Shanghai | 深圳 = Shenzhen | 杭州 = Hangzhou | 成都 = Chengdu
北京 = Beijing | 位创作者已经加入 = creators have joined | 增长 12 倍 = Up 12 times | 一月 = January | 二月 = February
三月 = March | 四月 = April | 五月 = May | 年度数据报告 = The year in numbers | 用户来源 = Where users come from | 推荐 = Referrals
搜索 = Search | 社区 = Community | 其他 = Other | 今日目标 = Today's goals | 活动 = Move | 锻炼 = Exercise | 站立 = Stand
性能得分 = Performance | 续航小时 = Hours of battery | 每一个点都是一位用户 = Each dot is a user | 新用户 = New | 活跃 = Active
付费 = Paying | 正式开售 = On sale now | 第一行代码 = First line of code | 十万用户 = 100,000 users | 走向海外 = Going abroad
全新起点 = A new start

今夜开场 = Tonight | 直播 = LIVE | 新品 = NEW DROP | 限时登场 = For a short time | 今晚 = TONIGHT | 破晓 = Daybreak
第一缕光 = FIRST LIGHT | 那年夏天 = That summer | 专业版 = PRO | 尊享会员 = Members only | 主角登场 = Enter the star
终于来了 = Here at last | 更快 = Faster | 更稳 = Steadier | 更安静 = Quieter | 有什么可以帮你？ = How can I help?
转化率 +32% = Conversion +32% | 自动化 = Automation | 协作 = Teamwork | 安全 = Safety | 极速 = Speed

山野 = Hills | 海岸 = Coast | 城市 = City | 沙丘 = Dunes | 任你挑选 = Take your pick | 下一张更好 = The next is better
周末露营 = Weekend camping | 海边日落 = Sunset by the sea | 城市漫步 = City walks | 行业报告 = Market report
市场规模三年翻番 = The market doubled in three years | 用户访谈 = Interviews | 八成用户每天使用 = 80% use it every day
竞品分析 = Competitors | 速度领先两倍 = Twice as fast | 实验结论 = Experiment | 留存提升 18% = Retention up 18%
惊喜 = Surprise | 好礼 = Gifts | 彩蛋 = Extras | 灵感满天飞 = Ideas everywhere | 连锁反应 = Chain reaction
年度之选 = Pick of the year | 轻若无物 = Light as air | 仅重 198 克 = Only 198 grams | 认识我们 = Meet the team | 林夏 = Lena
周野 = Tom | 苏晴 = Sue | 陈墨 = Max | 工程 = Engineering | 产品 = Product | 增长 = Growth | 感谢有你 = Thank you all

登场！ = Here we go! | 超进化 = Next level | 旧方法 = The old way | 新方案 = The new way | 年度口碑之作 = Best loved of the year
连击 = COMBO | 5折 = 50% off | 仅限今天 = Today only | 更强 = Stronger | 更敢 = Bolder | 一键唤起 = One keystroke
重磅 = Big news | 来了 = It's here | 嘘，先别眨眼 = Hush, don't blink | 出发！ = Let's go! | 冲啊！ = Faster! | 到了！ = We made it!
打破常规 = Break the rules

构建完成，用时 1.2 秒 = Built in 1.2 seconds | 128 项测试通过 = 128 tests passed | 已发布到全球节点 = Released worldwide
打包资源 = Packing files | 上传 42 个文件 = Uploading 42 files | 上线成功 = Live | '你好，世界' = 'Hello, world'
帮我规划一次发布 = Help me plan a launch | 先用一句话讲清价值 = Say what it's worth in one line
再准备三十秒的演示 = Prepare a 30-second demo | 周四上午十点上线 = Go live on Thursday at ten
方案什么时候能好？ = When is the draft ready? | 已经发给你了 = Already sent | 这么快！ = That was quick! | 还顺手做了视频 = With a video, too
新建 = New | 新建项目 = New project | 新建文档 = New document | 新建看板 = New board | 日落 海边 = Sunset sea
致每一位创作者 = To everyone who creates | 我们相信，好的工具应当安静。 = We believe good tools are quiet.
它退到身后，让作品走到台前。 = They step back and let the work shine. | 今天，我们把它交给你。 = Today it is yours.
做视频 = Making videos | 太麻烦 = is hard | 很简单 = is easy | 明早九点提醒我开会 = Remind me of the meeting at nine
做一支新品预告片 = Make a product teaser | 图片 = Pictures | 风格 = Style | 配色 = Colors

白昼 = Day | 夜晚 = Night | 敬请期待 = Coming soon | 正式开幕 = Now open | 昨天 = Yesterday | 今天 = Today | 寻找 = Seek
发现 = Find | 序章 = Prologue | 启程 = Departure | 上一站 = Last stop | 下一站 = Next stop | 第一章 = Chapter 1
第二章 = Chapter 2 | 这里 = Here | 那里 = There | 出门 = Leaving | 抵达 = Arriving | 入梦 = Asleep | 醒来 = Awake
之前 = Before | 之后 = After | A 面 = Side A | B 面 = Side B | 点滴 = Drops | 汇聚 = Ocean

邮件 = Mail | 日历 = Calendar | 文档 = Documents | 表格 = Tables | 聊天 = Chat | 网盘 = Drive | 统一视图 = One view
订单 = Orders | 库存 = Stock | 客服 = Support | 广告 = Ads | 年度目标 = Goals of the year | 服务 = Service
连接全球 = Connecting the world | 巴黎 = Paris | 纽约 = New York | 悉尼 = Sydney | 下单 = Ordered | 打包 = Packed
运输 = On its way | 送达 = Delivered | 从草图开始 = It starts with a sketch | 一气呵成 = In one go
一笔画成 = Drawn in a single line | 想法 = Idea | 原型 = Prototype | 内测 = Beta

我们上线啦 = We are live | 新年快乐 = Happy New Year | 感谢每一位用户 = Thanks to every user | 众筹进行中 = Crowdfunding now
积少成多 = Every bit counts | 元气满满 = Full of energy | 繁琐流程 = Red tape | 从此消失 = is gone for good | 支付成功 = Paid

界面 = Interface | 逻辑 = Logic | 数据 = Data | 基础设施 = Infrastructure | 新品系列 = New collection | 本月歌单 = Songs of the month
面面俱到 = From every side | 首页 = Home | 消息 = Messages | 我的 = Me | 搭建你的世界 = Build your world | 回声 = ECHO
故事开始了 = Once upon a time | 千款模板 = A thousand templates | 山外有山 = Beyond the hills

处理前 = Before | 处理后 = After | 深色模式 = Dark mode | 换上你的颜色 = Wear your colors | 晨间山谷 = Morning valley
午后海湾 = Afternoon bay | 黄昏沙丘 = Evening dunes | 随你切换 = Switch as you like | 日 = Day | 周 = Week | 月 = Month
海边小屋 = House by the sea | 无限画布 = Endless canvas | 草图 = Sketch | 成稿 = Final | 灵活 = Flexible | 多变 = Versatile
自如 = Free | 旅行 = Travel | 摄影 = Photography | 周末去哪儿 = Weekend plans | 负责人 = Owner | 自动布局 = Auto layout

下一站到达 = NEXT STOP | 下一站，未来 = Next stop, the future | 开幕 = OPENING | 主题演讲 = KEYNOTE | 演示 = DEMO | 派对 = PARTY
专为 = Made for | 设计师 = designers | 开发者 = developers | 创业者 = founders | 每个人 = everyone | 交给我们 = Leave it to us
报销 = Expenses | 排期 = Schedules | 周报 = Reports | 合同 = Contracts | 一起 = Let's | 写作 = write | 绘画 = paint
编程 = code | 智能摘要 = Summaries | 实时翻译 = Translation | 语音输入 = Dictation | 一键成片 = Instant films
云端同步 = Cloud sync | 构思 = Plan | 拍摄 = Shoot | 剪辑 = Edit | 上映 = Show | 想 = Think | 做 = Make | 成 = Done
Plan 计划 = Plan | Build 构建 = Build | Ship 发布 = Ship | Grow 增长 = Grow | 工程师 = Engineers | 运营 = Operators
创始人 = Founders | 点子 = ideas | 代码 = code | 一切 = anything

慢慢生活 = Live slowly | 第一话 = Part one | 只做重要的事 = Do what matters | 今天的笔记 = Today's notes | 看这里 = Look here
别错过 = Don't miss it | 出发那天 = The day we left | 半山腰 = Halfway up | 终于到了 = There at last | 通过 = Approved
项目申请书 = Project proposal | 你好呀 = Hello there | 匠心 = CRAFT | 手工打磨 · 始于 2019 = Made by hand · since 2019
山水之间 = Hills and water | 雅集 = A gathering

目标已锁定 = Target locked | 发现异常：请求超时 = Found: requests time out | 正在识别 = Recognizing | 指标正常 = Figures normal
趋势向好 = Trend is good | 需要关注 = Needs attention | 生成中 = Creating | 注意这里 = Look at this
细节经得起放大 = Details that bear a closer look | 上线前检查 = Before the release | 依赖安全 = Safe packages | 单元测试 = Unit tests
性能预算 = Speed budget | 无障碍 = Accessibility

节拍 = BEAT | 停不下来 = Can't stop | 开机 = Camera | 对焦 = Focus | 开拍 = Action | 日出 = Sunrise | 正午 = Noon
黄昏 = Dusk | 准备 = READY | 就位 = SET | 焦点所在 = In the spotlight | 去看 = See | 去听 = Hear | 去感受 = Feel
这个冬天 = This winter | 一个想法 = one idea | 即将上映 = comes to life | 慢下来看 = Slow down and look | 蓄势而发 = Ready to burst
疾速 = FAST | 伸展 = STRETCH

秒速记账 = Quick entries | 智能分类 = Smart groups | 预算提醒 = Budget alerts | 多端同步 = Sync everywhere | 三步开始 = Three steps
导入你的素材 = Bring your material | 挑一个镜头 = Pick a shot | 生成并分享 = Make and share | 新订单 = New order
刚刚收到 ¥299 = ¥299 just came in | 新评价 = New review | 五星好评，太好用了 = Five stars, love it | 新关注 = New followers
又有 128 人关注了你 = 128 more people follow you | 新品发布视频 = Launch video | 需求评审 = Requirements | 视觉设计 = Visual design
上线复盘 = Review | 全新编辑器 = A new editor | 启动快两倍 = Starts twice as fast | 支持离线使用 = Works offline
一起创作 = Create together | 日落香薰 = Sunset candle | 柑橘 = Citrus | 雪松 = Cedar | 海盐 = Sea salt | 会议纪要 = Minutes
周五前定稿 = Final by Friday | 预算增加一成 = Budget up 10% | 下月启动内测 = Beta next month | 有新消息 = New messages

系统 = SYSTEM | 重启 = REBOOT | 在线 = ONLINE | 信号接入 = Signal found | 已解码 = DECODED | 访问通过 = ACCESS GRANTED
实时监测 = Live monitor | 延迟 12 ms = 12 ms delay | 听见好想法 = Hear good ideas | 播客 · 第 12 期 = Podcast · no. 12
正在播放 = Now playing | 把声音变成洞察 = Turn sound into insight | 印刷 = PRINT

北风工坊 = Northwind | 让好想法发生 = Make good ideas happen | 少，即是多 = Less is more | 晨光咖啡 = Daybreak Coffee
常青 = EVERGREEN | 下次见 = See you soon | 我们的工作室 = our-studio.com | 我们的使命 = Our mission
让创作没有门槛 = Creating without hurdles
`;

/**
 * Turns the list into tuples once, when the module loads. A pair ends at a bar with one blank on
 * each side or at the end of a line; the second alternative is needed because the last pair of a
 * line has no bar after it. The first line of the list thus gives five pairs, from 一处搞定 to 开放接口. A
 * new text must contain neither a line break nor a bar between blanks, or it would be cut in two
 * there. The blank lines between the groups give empty strings, which the callback drops.
 */
const pairs = PAIRS.split(/ \| |\n/).flatMap((pair) => {
  // The equals sign divides only with a blank on both sides, so the entry for 转化率 +32% gives that
  // text and Conversion +32%. Just the first two parts are taken: with a second divider in a pair,
  // whatever follows it would be lost without an error. The Chinese text must stand on the left,
  // since the maps below rely on this order and nothing checks it. Without a divider the whole
  // string lands in chinese, and english is undefined.
  const [chinese, english] = pair.split(" = ");
  // An empty string has no English part and yields an empty array, which flatMap makes vanish. A
  // real pair is wrapped in a further array because flatMap removes one level: without it, the
  // result would be a flat list of strings and no longer the entries that the Map constructor
  // takes. An entry with a mistyped divider vanishes just as silently, and its text then stays
  // untranslated in both languages. The trimming matters because the lookup compares whole
  // strings, and sampleIn looks up trimmed text.
  return chinese && english ? [[chinese.trim(), english.trim()] as const] : [];
});

/**
 * Each map is named for the language it gives and keyed by the text of the other. A Map keeps the
 * last value set for a key, so the reversed copy lets the earliest pair win: Before is set to 处理前
 * first and then to 之前, which stands higher in the list. The way back isn't exact, then: 处理前
 * becomes Before, but Before becomes 之前. Hence translate from the catalog's text, not from a
 * translation. Keys match by case, so Code gives 开发 and code gives 编程.
 */
const counterparts = {
  "en-US": new Map(pairs),
  // Of several Chinese words for an English one, the first in the list.
  "zh-CN": new Map(pairs.toReversed().map(([chinese, english]) => [english, chinese])),
};

/** A sample of the catalog, as a window in this language shows it. */
export function sampleIn(language: keyof typeof counterparts, sample: string): string {
  // The lookup needs the bare text, but the blanks around it must survive, so only the trimmed
  // part of the sample is replaced. FRESH EVERY DAY · 每日新鲜 · with a blank at its end becomes FRESH
  // EVERY DAY · MADE TODAY · with the same blank. The replacement is a function because replace
  // would read dollar signs in a plain string as patterns. A text that the map lacks comes back
  // unchanged: that covers figures and code, and also a text already in the wanted language, such
  // as 日 in a Chinese window.
  const text = sample.trim();
  // Some samples end in a blank, since they run in a ring.
  return sample.replace(text, () => counterparts[language].get(text) ?? text);
}
