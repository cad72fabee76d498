import { fields } from '../common/reading'

/** A picture that is sent with a message. */
export interface ImageInput {
  mediaType: string
  /** Base64. */
  data: string
}

/** A small file that is sent with a message. Larger ones are uploaded first. */
export interface FileInput extends ImageInput {
  name: string
}

/** Everything attached to a message of the person. */
export interface MessageAttachments {
  images?: ImageInput[]
  files?: FileInput[]
  /** Ids of finished uploads. */
  uploads?: string[]
}

export const IMAGE_TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']
/** Longest side in pixels of a picture that a page sends. */
export const IMAGE_MAX_SIDE = 2000
export const IMAGES_PER_MESSAGE = 10
export const IMAGE_MAX_BASE64 = 3_500_000
/** Limit for all pictures and small files of one message together. */
export const MESSAGE_IMAGES_MAX_BASE64 = 5_000_000
/** The most small files and uploads that one message can have together. */
export const FILES_PER_MESSAGE = 10
export const UPLOAD_MAX_BYTES = 500 * 1024 * 1024

/** Why the engine refuses an attachment, or cannot return it. */
export const ATTACHMENT_COPY = {
  tooMany: '이미지는 한 번에 10장까지 보낼 수 있어요',
  badType: '이 이미지 형식은 보낼 수 없어요 · PNG · JPEG · GIF · WebP만 돼요',
  tooBig: '이미지가 너무 커요 · 더 작게 해서 다시 붙여 주세요',
  unknown: '이미지를 찾을 수 없어요',
  filesTooMany: '파일은 한 번에 10개까지 보낼 수 있어요',
  fileBad: '파일을 읽지 못했어요 · 다시 첨부해 주세요',
  fileUnknown: '파일을 찾을 수 없어요',
  fileTooBigToOpen: '파일이 커서 여기서는 열 수 없어요 · PC에서 열어 주세요',
  uploadTooBig: `파일이 너무 커요 · ${UPLOAD_MAX_BYTES / 1024 / 1024}MB까지 보낼 수 있어요`,
  uploadTooMany: '올리는 중인 파일이 너무 많아요 · 잠시 뒤에 다시 해 주세요',
  uploadUnknown: '올리던 파일을 찾을 수 없어요 · 다시 첨부해 주세요',
  uploadBroken: '파일 조각이 맞지 않아요 · 다시 첨부해 주세요',
  uploadUnfinished: '파일이 아직 다 올라가지 않았어요 · 다시 첨부해 주세요',
} as const

/** Returns the message's pictures, or throws with the reason for the person. */
export const checkImages = (images: unknown): ImageInput[] => {
  const list = listOf(images, ATTACHMENT_COPY.badType)
  refuseIf(list.length > IMAGES_PER_MESSAGE, ATTACHMENT_COPY.tooMany)
  for (const image of list) {
    const { mediaType, data } = fields(image)
    refuseIf(typeof mediaType !== 'string' || !IMAGE_TYPES.includes(mediaType), ATTACHMENT_COPY.badType)
    refuseIf(typeof data !== 'string' || !data || data.length > IMAGE_MAX_BASE64, ATTACHMENT_COPY.tooBig)
  }
  return checkTotalSize(list as ImageInput[])
}

/** Returns the message's small files and upload ids, or throws with the reason for the person. */
export const checkFiles = (
  files: unknown,
  images: readonly ImageInput[],
  uploads: unknown,
): { files: FileInput[]; uploads: string[] } => {
  const { fileBad, filesTooMany } = ATTACHMENT_COPY
  const list = listOf(files, fileBad)
  const ids = listOf(uploads, fileBad)
  refuseIf(ids.some((id) => typeof id !== 'string') || new Set(ids).size < ids.length, fileBad)
  refuseIf(list.length + ids.length > FILES_PER_MESSAGE, filesTooMany)
  for (const file of list) {
    const { name, mediaType, data } = fields(file)
    refuseIf(
      [name, mediaType, data].some((field) => typeof field !== 'string'),
      fileBad,
    )
  }
  checkTotalSize([...images, ...(list as FileInput[])])
  return { files: list as FileInput[], uploads: ids as string[] }
}

/** Pictures and small files count together. */
const checkTotalSize = <Input extends ImageInput>(inputs: Input[]): Input[] => {
  const size = inputs.reduce((sum, { data }) => sum + data.length, 0)
  refuseIf(size > MESSAGE_IMAGES_MAX_BASE64, ATTACHMENT_COPY.tooBig)
  return inputs
}

/** A missing list counts as empty. */
const listOf = (value: unknown, problem: string): unknown[] => {
  const list = value ?? []
  if (!Array.isArray(list)) throw new Error(problem)
  return list
}

const refuseIf = (wrong: boolean, why: string): void => {
  if (wrong) throw new Error(why)
}
