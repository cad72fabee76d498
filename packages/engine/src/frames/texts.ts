/*
 * Holds the Korean messages for failed edits, reorders, rollbacks and picture uploads. The keys of
 * the edit messages also serve as the failure codes.
 */
import { MAX_ASSET_BYTES } from '@pelmoria/contract'

export const EDIT_COPY = {
  editNoElement: '이 요소는 파일에서 찾지 못했어요 · 메모로 AI에게 맡겨 주세요',
  editNotText: '글자만 든 요소만 바로 고칠 수 있어요 · 메모로 AI에게 맡겨 주세요',
  editBadValue: '이 값으로는 고칠 수 없어요',
  editNoFile: '이 화면 파일을 고칠 수 없어요',
  editTooBig: '고친 파일이 너무 커요',
  editNotImage: '그림(img)만 바꿀 수 있어요 · picture 안의 그림은 AI에게 맡겨 주세요',
  editNoAsset: '이 그림 파일을 찾지 못했어요 · 이 폴더(캔버스나 덱) 안의 파일만 쓸 수 있어요',
  editBatchBad: '한꺼번에 고칠 수 없는 편집이에요',
  editNoComment: '이 코멘트는 파일에서 찾지 못했어요 · 그사이 AI가 지웠을 수 있어요',
  editTooManyComments: '한 장에 코멘트를 더 남길 수 없어요 · 반영한 코멘트를 지워 주세요',
  editNotesShape:
    '이 슬라이드의 발표자 메모(aside data-notes)가 닫혀 있지 않아 고칠 수 없어요 · AI에게 맡겨 주세요',
  reorderBad: '이 순서로는 바꿀 수 없어요',
  reorderNames: '슬라이드 번호를 매기지 못해 순서를 그대로 두었어요',
  reorderTaken: '새 이름의 파일이 이미 있어 순서를 바꾸지 않았어요',
  reorderFailed: '파일 이름을 바꾸지 못해 순서를 그대로 두었어요',
} as const

/**
 * Derived from the keys, so a code without a message does not compile, and renaming a key changes
 * the code.
 */
export type EditFailure = keyof typeof EDIT_COPY

export const ROLLBACK_COPY = {
  stuck: (names: string[]) => `제자리로 못 돌린 파일: ${names.join(', ')}`,
  left: (names: string[]) => `지우지 못한 숨은 사본: ${names.join(', ')}`,
}

/**
 * The size is computed from the limit, so both change together: 5 * 1024 * 1024 bytes would read
 * as 5MB.
 */
export const ASSET_COPY = {
  assetBad: '이 파일은 그림으로 저장할 수 없어요 · PNG, JPEG, GIF, WebP, SVG만 돼요',
  assetTooBig: `그림 파일은 ${MAX_ASSET_BYTES / 1024 / 1024}MB까지예요`,
  assetNoFolder: '그림 폴더(assets)에 쓸 수 없어요',
} as const
