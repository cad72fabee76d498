/**
 * Holds the Korean messages that media nodes and model nodes report, as plain strings or as
 * functions that fill in a port, a model or a limit, with one shared template for file inputs.
 */
export const MEDIA_COPY = {
  noInput: (port: string) => `"${port}"에 들어온 것이 없어요`,
  wrongResult: '만든 파일의 형식이 맞지 않아요',
  soundLost: '소리가 없는 영상이 섞여서 소리 없이 이었어요',
  noSound: '이 영상에는 소리가 없어요',
}

export const MODEL_NODE_COPY = {
  noPrompt: '프롬프트가 비어 있어요',
  noVideo: '보낼 영상이 없어요',
  videoTooBig: '보낼 영상이 너무 커요 (40MB까지) · trim으로 줄여 주세요',
  tooManyImages: (model: string, most: number, use: string) =>
    `${model}은(는) 이미지를 ${most}장까지 받아요 (${use})`,
  textTooLong: (most: number) => `글이 너무 길어요 (${most}자까지) · 노드를 나눠 주세요`,
}

/**
 * The caller words `wrongType` itself, since the list of accepted formats differs between video
 * and sound.
 */
const inputCopy = (inputName: string, wrongType: string) => ({
  noPath: `${inputName}의 경로(path)가 비어 있어요`,
  outside: `${inputName}은(는) 이 대화의 폴더 안에 있어야 해요`,
  link: `${inputName} 경로에 링크가 있어서 읽지 않았어요`,
  missing: `${inputName}을(를) 찾지 못했어요 · 지워졌거나 옮겨졌을 수 있어요`,
  notFile: `${inputName}이(가) 파일이 아니에요`,
  tooBig: `${inputName}이(가) 너무 커요 (512MB까지)`,
  wrongType,
})

export const INPUT_COPY = {
  video: inputCopy('입력 영상', '입력 파일이 MP4·MOV·WebM 영상이 아니에요'),
  audio: inputCopy('입력 소리', '입력 파일이 MP3·WAV·M4A·OGG 소리가 아니에요'),
}
