// A small gazetteer for the stand-ins of the map service: real names, codes and rough places.

export interface Place {
  /**
   * The full name with its ending, as in 深圳市. findAddress drops some endings for a city but wants
   * the whole name of a district.
   */
  name: string;
  /**
   * Six digits whose trailing zeros tell the level: 440000 is a province, 440300 a city in it and
   * 440305 a district of that city.
   */
  adcode: string;
  /** The adcode of the region in which it lies; "100000" for a province. */
  parent: string;
  /**
   * Degrees, with the longitude first, as in the table's entries.
   */
  lng: number;
  lat: number;
}

/** A province with its capital's place, then its cities; the districts of a few cities follow. */
const regions = `
110000 北京市 116.41 39.90: 110100 北京城区 116.41 39.90
120000 天津市 117.20 39.09: 120100 天津城区 117.20 39.09
130000 河北省 114.53 38.04: 130100 石家庄市 114.51 38.04, 130200 唐山市 118.18 39.63, 130600 保定市 115.46 38.87, 130700 张家口市 114.89 40.77
140000 山西省 112.56 37.87: 140100 太原市 112.55 37.87, 140200 大同市 113.30 40.08, 140800 运城市 111.01 35.03
150000 内蒙古自治区 111.77 40.82: 150100 呼和浩特市 111.75 40.84, 150200 包头市 109.84 40.66, 150400 赤峰市 118.89 42.26, 150700 呼伦贝尔市 119.77 49.21
210000 辽宁省 123.43 41.84: 210100 沈阳市 123.47 41.68, 210200 大连市 121.61 38.91, 210700 锦州市 121.13 41.10
220000 吉林省 125.33 43.90: 220100 长春市 125.32 43.82, 220200 吉林市 126.55 43.84
230000 黑龙江省 126.66 45.74: 230100 哈尔滨市 126.53 45.80, 230200 齐齐哈尔市 123.92 47.35, 230800 佳木斯市 130.32 46.80
310000 上海市 121.47 31.23: 310100 上海城区 121.47 31.23
320000 江苏省 118.76 32.06: 320100 南京市 118.80 32.06, 320500 苏州市 120.59 31.30, 320200 无锡市 120.31 31.49, 320300 徐州市 117.28 34.21, 320600 南通市 120.89 31.98
330000 浙江省 120.15 30.27: 330100 杭州市 120.21 30.25, 330200 宁波市 121.62 29.86, 330300 温州市 120.70 28.00, 330700 金华市 119.65 29.08
340000 安徽省 117.33 31.73: 340100 合肥市 117.23 31.82, 340200 芜湖市 118.43 31.35, 341200 阜阳市 115.81 32.89
350000 福建省 119.30 26.10: 350100 福州市 119.30 26.07, 350200 厦门市 118.09 24.48, 350500 泉州市 118.68 24.87
360000 江西省 115.82 28.64: 360100 南昌市 115.86 28.68, 360700 赣州市 114.93 25.83, 360400 九江市 116.00 29.71
370000 山东省 117.02 36.67: 370100 济南市 117.12 36.65, 370200 青岛市 120.38 36.07, 370600 烟台市 121.45 37.46, 371300 临沂市 118.36 35.10
410000 河南省 113.75 34.77: 410100 郑州市 113.63 34.75, 410300 洛阳市 112.45 34.62, 411300 南阳市 112.53 32.99
420000 湖北省 114.34 30.55: 420100 武汉市 114.30 30.59, 420500 宜昌市 111.29 30.69, 420600 襄阳市 112.12 32.01
430000 湖南省 112.98 28.12: 430100 长沙市 112.94 28.23, 430400 衡阳市 112.57 26.89, 430600 岳阳市 113.13 29.36
440000 广东省 113.27 23.13: 440100 广州市 113.26 23.13, 440300 深圳市 114.06 22.54, 440400 珠海市 113.58 22.27, 440600 佛山市 113.12 23.02, 441900 东莞市 113.75 23.02, 441300 惠州市 114.42 23.11, 440500 汕头市 116.68 23.35, 440800 湛江市 110.36 21.27, 440200 韶关市 113.60 24.81
450000 广西壮族自治区 108.33 22.82: 450100 南宁市 108.37 22.82, 450200 柳州市 109.42 24.33, 450300 桂林市 110.18 25.24
460000 海南省 110.35 20.02: 460100 海口市 110.20 20.04, 460200 三亚市 109.51 18.25
500000 重庆市 106.55 29.56: 500100 重庆城区 106.55 29.56
510000 四川省 104.08 30.65: 510100 成都市 104.07 30.57, 510700 绵阳市 104.68 31.47, 511300 南充市 106.11 30.84, 513400 凉山彝族自治州 102.27 27.88, 510500 泸州市 105.44 28.87
520000 贵州省 106.71 26.60: 520100 贵阳市 106.63 26.65, 520300 遵义市 106.93 27.73
530000 云南省 102.71 25.05: 530100 昆明市 102.83 24.88, 532900 大理白族自治州 100.27 25.61, 530800 普洱市 100.97 22.83
540000 西藏自治区 91.12 29.65: 540100 拉萨市 91.17 29.65, 540200 日喀则市 88.88 29.27, 540600 那曲市 92.05 31.48
610000 陕西省 108.95 34.27: 610100 西安市 108.94 34.34, 610800 榆林市 109.73 38.29, 610700 汉中市 107.02 33.07
620000 甘肃省 103.83 36.06: 620100 兰州市 103.83 36.06, 620900 酒泉市 98.49 39.73, 620500 天水市 105.72 34.58
630000 青海省 101.78 36.62: 630100 西宁市 101.78 36.62, 632800 海西蒙古族藏族自治州 97.37 37.38
640000 宁夏回族自治区 106.26 38.47: 640100 银川市 106.23 38.49, 640400 固原市 106.24 36.02
650000 新疆维吾尔自治区 87.63 43.79: 650100 乌鲁木齐市 87.62 43.83, 653100 喀什地区 75.99 39.47, 654000 伊犁哈萨克自治州 81.32 43.92, 653200 和田地区 79.92 37.11, 652200 哈密市 93.51 42.82
710000 台湾省 121.51 25.04: 710100 台北市 121.51 25.04
810000 香港特别行政区 114.17 22.28: 810100 香港城区 114.17 22.28
820000 澳门特别行政区 113.54 22.19: 820100 澳门城区 113.54 22.19
440300 深圳市 114.06 22.54: 440305 南山区 113.93 22.53, 440304 福田区 114.06 22.52, 440303 罗湖区 114.13 22.55, 440306 宝安区 113.88 22.56, 440307 龙岗区 114.25 22.72, 440309 龙华区 114.04 22.70, 440311 光明区 113.94 22.75
440100 广州市 113.26 23.13: 440106 天河区 113.36 23.13, 440104 越秀区 113.27 23.13, 440105 海珠区 113.32 23.09, 440113 番禺区 113.38 22.94, 440111 白云区 113.27 23.16, 440112 黄埔区 113.48 23.18, 440103 荔湾区 113.24 23.13
310100 上海城区 121.47 31.23: 310115 浦东新区 121.54 31.22, 310104 徐汇区 121.44 31.19, 310106 静安区 121.45 31.23
110100 北京城区 116.41 39.90: 110108 海淀区 116.30 39.96, 110105 朝阳区 116.44 39.92, 110106 丰台区 116.29 39.86
330100 杭州市 120.21 30.25: 330106 西湖区 120.13 30.26, 330108 滨江区 120.21 30.21
510100 成都市 104.07 30.57: 510107 武侯区 104.04 30.64, 510104 锦江区 104.08 30.66
320100 南京市 118.80 32.06: 320102 玄武区 118.80 32.05, 320105 建邺区 118.73 32.00
`;

/**
 * Reads one entry such as "440300 深圳市 114.06 22.54". The trim matters because entries are parted
 * by a comma and a space: a leading space would make the first field empty and move the others
 * along by one.
 */
function readPlace(text: string, parent: string): Place {
  const [adcode, name, lng, lat] = text.trim().split(" ");
  return { name: name!, adcode: adcode!, parent, lng: Number(lng), lat: Number(lat) };
}

/**
 * A flat list in the table's order, which counts because lookups take the first match. The outer
 * trim removes the line breaks at both ends; an empty line would have no children to split and
 * would throw.
 */
export const places: readonly Place[] = regions
  .trim()
  .split("\n")
  .flatMap((line) => {
    // Each line needs its colon: what stands before it is the parent of all that follows.
    const [head, children] = line.split(":");
    // The parent given here holds for a province. On a city's line it is wrong but goes unused,
    // since only the region's code is read there.
    const region = readPlace(head!, "100000");
    // A city with districts stands among its province's cities already.
    const own = region.adcode.endsWith("0000") ? [region] : [];
    // The line for 440300 adds its districts with "440300" as their parent, but not the city
    // again.
    return [...own, ...children!.split(",").map((child) => readPlace(child, region.adcode))];
  });

/** The region with this code, or the whole country. */
export const placeOf = (adcode: string): Place | undefined =>
  adcode === "100000"
    ? { name: "中华人民共和国", adcode, parent: "", lng: 116.37, lat: 39.92 }
    : places.find((place) => place.adcode === adcode);

/**
 * Keeps the table's order. "100000" gives the provinces; a district or an unknown code gives an
 * empty list.
 */
export const childrenOf = (adcode: string): Place[] => places.filter(({ parent }) => parent === adcode);

/**
 * The inherited name, adcode and parent are those of the district found, or else of the city; lng
 * and lat are already scattered.
 */
export interface FoundAddress extends Place {
  province: string;
  city: string;
  district: string;
}

/**
 * Finds an address by the names of its regions, the narrowest first. The rest of the address only scatters its place, always
 * in the same way. One without a known city isn't found.
 */
export function findAddress(address: string): FoundAddress | null {
  // Lets "深圳" stand for 深圳市 and "北京" for 北京城区. A name with another ending, such as 大理白族自治州, must
  // appear whole. The source of findAddress also runs in the browser, where it can reach places,
  // placeOf and childrenOf but nothing else of this module.
  const named = (region: Place) => address.includes(region.name.replace(/(市|城区|省|自治区|地区)$/, ""));
  // The table's order decides, not the address's: in "上海市南京东路" both 上海 and 南京 are named, and 上海
  // wins because its line comes first.
  const city = places.find((place) => /00$/.test(place.adcode) && !/0000$/.test(place.adcode) && named(place));
  if (!city) return null;
  // A city's parent is the province that heads its line, so the lookup succeeds.
  const province = placeOf(city.parent)!;
  const district = childrenOf(city.adcode).find((place) => address.includes(place.name));
  const center = district ?? city;
  // A small hash of the address. The remainder keeps each step far below the limit of exact
  // integers. A first letter "A" (65) gives 7 * 31 + 65 = 282.
  let seed = 7;
  for (const letter of address) seed = (seed * 31 + letter.codePointAt(0)!) % 1_000_003;
  // Between -0.025 and 0.025 degrees. The two divisors make the shifts differ: a seed of 282 moves
  // lng by about -0.0109 and lat by about -0.0032.
  const shift = (part: number) => ((seed % part) / part - 0.5) * 0.05;
  return {
    ...center,
    ...{ lng: center.lng + shift(997), lat: center.lat + shift(691) * 0.7 },
    province: province.name,
    // The real service names no city within a municipality.
    city: city.name.endsWith("城区") ? "" : city.name,
    district: district?.name ?? "",
  };
}

/** By road, roughly: a straight line is shorter than any street. */
export function roadBetween(points: readonly { lng: number; lat: number }[]): { distance: number; time: number } {
  // Must stay inside the function, whose source text is put into the browser's script without this
  // module's constants.
  const radians = Math.PI / 180;
  // After slice(1) the index points at the previous stop in the full list. A single point gives 0.
  const straight = points.slice(1).reduce((sum, to, place) => {
    const from = points[place]!;
    // A degree of longitude shrinks towards the poles, hence the cosine of the middle latitude.
    const across = (to.lng - from.lng) * Math.cos(((to.lat + from.lat) / 2) * radians);
    return sum + Math.hypot(across, to.lat - from.lat) * radians * 6_371_000;
  }, 0);
  // Metres. One degree of latitude is about 111,195 m straight, so 144,553 m by road.
  const distance = Math.round(straight * 1.3);
  // Seconds at 40 km/h: those 144,553 m take 13,010 s.
  return { distance, time: Math.round(distance / (40 / 3.6)) };
}
