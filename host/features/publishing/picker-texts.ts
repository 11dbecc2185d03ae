/**
 * Holds the titles and button labels of the file and folder pickers. Callers index by purpose and
 * then by the host's language preference, so an entry needs a text for both languages.
 */
export const pickerTexts = {
  project: {
    "zh-CN": { title: "选择网站项目文件夹", buttonLabel: "选择项目" },
    "en-US": { title: "Select site project folder", buttonLabel: "Select project" },
  },
  builtSite: {
    "zh-CN": { title: "选择已构建的网站目录", buttonLabel: "选择目录" },
    "en-US": { title: "Select built site directory", buttonLabel: "Select directory" },
  },
  uploadFolder: {
    "zh-CN": { title: "选择要上传的文件夹", buttonLabel: "上传该文件夹" },
    "en-US": { title: "Select the folder to upload", buttonLabel: "Upload this folder" },
  },
  uploadFiles: {
    "zh-CN": { title: "选择要上传的文件", buttonLabel: "上传" },
    "en-US": { title: "Select the files to upload", buttonLabel: "Upload" },
  },
};
