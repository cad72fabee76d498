/*
 * Holds the Korean names that the page shows for node kinds, node states and run states. Kinds go
 * through a lookup that accepts any string and falls back to the kind itself. The state tables are
 * read directly, so they must cover their whole type, which the full records enforce at compile
 * time.
 */
import type { NodeKindName, NodeState, RunStatus } from '@pelmoria/contract'

/** The name of each kind of node. */
const KIND: Readonly<Record<NodeKindName, string>> = {
  input: '입력',
  prompt: '프롬프트',
  generate: '생성',
  resize: '크기',
  crop: '자르기',
  output: '저장',
  mask: '마스크',
  cutout: '오려내기',
  inpaint: '부분 다시 그리기',
  outpaint: '바깥 늘리기',
  remove_bg: '배경 지우기',
  composite: '합성',
  text: '글자',
  adjust: '색 보정',
  upscale: '키우기',
  card: '카드',
  shot: '컷',
  video_input: '영상 입력',
  audio_input: '소리 입력',
  text_to_video: '글→영상',
  image_to_video: '이미지→영상',
  video_extend: '영상 이어 만들기',
  video_edit: '영상 고치기',
  foley: '효과음 입히기',
  trim: '구간 자르기',
  concat: '잇기',
  last_frame: '마지막 장면',
  add_audio: '소리 넣기',
  extract_audio: '소리 꺼내기',
  mix_audio: '소리 섞기',
  text_to_speech: '말(TTS)',
  music: '음악',
  sound_effect: '효과음',
  blender_image: 'Blender 장면',
  blender_video: 'Blender 영상',
  video_output: '영상 저장',
}

/** The name of a kind of node. Another PC's engine may be newer than this page, and know more kinds. */
const kindLabel = (kind: string): string => (Object.hasOwn(KIND, kind) ? KIND[kind as NodeKindName] : kind)

/**
 * Kind "crop" with id "n1" gives "자르기 · n1"; an unlisted kind "x" gives "x · n1".
 */
export const nodeTitle = (kind: string, id: string): string => `${kindLabel(kind)} · ${id}`

export const NODE_STATE: Readonly<Record<NodeState, string>> = {
  waiting: '대기',
  running: '도는 중',
  done: '완료',
  cached: '저장된 결과',
  failed: '실패',
  skipped: '건너뜀',
  cancelled: '멈춤',
}

/**
 * These four states read the same as the node states of the same name.
 */
export const RUN_STATUS: Readonly<Record<RunStatus, string>> = {
  running: '도는 중',
  done: '완료',
  failed: '실패',
  cancelled: '멈춤',
}
