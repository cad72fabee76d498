import type { StoredFile } from './attachment-store'

/** The note that tells the agent where the message's files are; empty if it has none. */
export const filesNote = (saved: readonly StoredFile[]): string => {
  if (saved.length === 0) return ''
  const lines = saved.map(
    ({ ref: { name, mediaType, size }, path }) =>
      `- ${name} (${mediaType || '형식 모름'}, ${size} bytes): ${path}`,
  )
  const head = `[첨부 파일] 사용자가 이 메시지에 파일 ${saved.length}개를 첨부했어요. 이 PC의 아래 경로에 있으니 Read 같은 도구로 열어 보세요.`
  return `\n\n${[head, ...lines].join('\n')}`
}

/**
 * The note that tells the agent where the message's pictures are, so that it can use them in its work; empty if it has
 * none.
 */
export const imagesNote = (paths: readonly string[]): string => {
  if (paths.length === 0) return ''
  const head =
    '[첨부 이미지] 이 메시지의 이미지는 이 PC에 아래 파일로도 있어요. 작업에 쓰려면 복사해서 쓰세요.'
  return `\n\n${[head, ...paths.map((path, index) => `${index + 1}번: ${path}`)].join('\n')}`
}
