/*
 * Holds the Korean messages for saves and reads of project files that are refused or fail.
 * Messages that differ by the kind of file form a SaveCopy, which the caller passes to saveText;
 * those shared by the kinds are in SAVE_COPY. The size limits are written out in the messages, so
 * a change to a byte limit needs a change here too.
 */
import { CANVAS_PLACES_FILE, DOCS_DIR, WORK_DIR, type WorkKind, withParticle } from '@pelmoria/contract'

/** Error texts of a save that differ by the kind of file. */
export interface SaveCopy {
  badName: string
  tooBig: string
  link: string
  /**
   * For a write that succeeded but could not be read back: the new text may well be on disk.
   */
  reread: string
}

export const SAVE_COPY = {
  noFolder: '이 대화의 폴더가 없어요',
  unreadable: '이 이름의 파일을 읽을 수 없어서 저장하지 않았어요',
}

export const DOC_SAVE_COPY = {
  badName: '문서 이름으로 쓸 수 없어요 · 경로 없이 .md로 끝나는 이름이어야 해요',
  tooBig: '문서가 너무 커요 · 1MB까지 저장할 수 있어요',
  link: `문서 폴더(${DOCS_DIR})가 링크라서 저장하지 않았어요`,
  reread: '저장한 문서를 다시 읽지 못했어요',
  notText: '저장할 내용이 글이 아니에요',
  busy: '문서가 계속 바뀌어서 넣지 못했어요 · 잠시 뒤 다시 해 주세요',
}

const LABEL: Record<WorkKind, string> = { board: '화이트보드', sheet: '시트', timeline: '타임라인' }

/**
 * withParticle fits the particle to the label: '타임라인' with '가' becomes '타임라인이'.
 */
export const saveCopy = (kind: WorkKind): SaveCopy => ({
  badName: `${LABEL[kind]} 이름으로 쓸 수 없어요 · 경로 없이 .json으로 끝나는 이름이어야 해요`,
  tooBig: `${withParticle(LABEL[kind], '가')} 너무 커요 · 1MB까지 저장할 수 있어요`,
  link: `${LABEL[kind]} 폴더(${WORK_DIR[kind]})가 링크라서 저장하지 않았어요`,
  reread: `저장한 ${withParticle(LABEL[kind], '를')} 다시 읽지 못했어요`,
})

export const WORK_COPY = {
  notObject: '저장할 내용이 JSON 객체가 아니에요',
  kind: '화이트보드·시트·타임라인만 열 수 있어요',
}

export const PLACES_COPY: SaveCopy = {
  badName: '', // the name is fixed
  tooBig: '구역 위치가 너무 많아요 · 64KB까지 저장할 수 있어요',
  link: '.pelmoria 폴더가 링크라서 구역 위치를 저장하지 않았어요',
  reread: '저장한 구역 위치를 다시 읽지 못했어요',
}

export const PLACES_BROKEN = `구역 위치를 적은 파일(${CANVAS_PLACES_FILE})이 깨져 있어서 저장하지 않았어요 · AI에게 고쳐 달라고 해 보세요`

export const FILE_COPY = {
  notChanged: '이 대화가 바꾼 문서 파일만 앱에서 열 수 있어요',
  missing: '파일을 찾지 못했어요 · 지워졌거나 옮겨졌을 수 있어요',
  tooBig: '파일이 너무 커서 앱에서 열 수 없어요 · 1MB까지 볼 수 있어요',
}
