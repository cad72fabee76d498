/*
 * Holds the Korean wording for editing slides on a device, as fixed sentences and small functions
 * that fill in a tag, a slide number or a percentage.
 */
import { MAX_ASSET_BYTES } from '@pelmoria/contract'

export const TOUCH_COPY = {
  mode: '편집',
  pickFirst: '고칠 요소를 눌러 골라요',
  picked: (tag: string) => `<${tag}> 골랐어요`,
  editText: '글자 고치기',
  editTextHint: '고른 요소의 글자를 그 자리에서 고쳐요 · 바깥을 누르면 저장돼요',
  typing: '글자를 고친 뒤 바깥을 누르면 저장돼요',
  notText: '글자만 든 요소만 바로 고칠 수 있어요',
  layoutPc: '위치·크기·글꼴은 PC 앱에서 할 수 있어요',
  undo: '되돌리기',
  undoHint: '이 장의 마지막 편집을 되돌려요',
  redo: '다시 하기',
  redoHint: '이 장에서 되돌린 편집을 다시 해요',
  slideMenu: '장 메뉴',
  slideMenuOf: (n: number) => `${n}번 슬라이드 메뉴`,
  moveUp: '위로 옮기기',
  moveDown: '아래로 옮기기',
  dragPc: '끌어서 순서 바꾸기',
  pcOnly: 'PC 앱에서 할 수 있어요',
  props: '속성 패널 (글꼴·크기·색·위치)',
  pictures: '그림 바꾸기·올리기',
  drag: '요소 끌어 옮기기·크기 바꾸기',
  editUpdate: '편집은 PC 앱을 업데이트하면 돼요',
  saved: '저장했어요',
} as const

/**
 * The size in `tooBig` is computed from the limit that the upload checks, so both change together:
 * 8388608 bytes would read 8MB.
 */
export const MOUSE_COPY = {
  propsUpdate: '속성 편집은 PC 앱을 업데이트하면 돼요',
  tooBig: `그림 파일은 ${MAX_ASSET_BYTES / 1024 / 1024}MB까지예요`,
  notPicture: 'PNG, JPEG, GIF, WebP, SVG 그림만 올릴 수 있어요',
  uploading: (percent: number) => `그림을 PC로 보내는 중… ${percent}%`,
} as const
