import { TIMELINE_MAX_TEXT_CLIPS } from '@pelmoria/contract'

export const SRT_MAX_CUES = TIMELINE_MAX_TEXT_CLIPS
export const SRT_LINE_MAX = 200
export const SRT_LINES_MAX = 6

/** Error texts for a whole subtitle file. */
export const SRT_COPY = {
  encoding: '글자 인코딩을 읽지 못했어요 · UTF-8로 저장해 주세요',
  tooBig: '자막 파일이 너무 커요 (1MB까지)',
  tooMany: `자막이 ${SRT_MAX_CUES}개를 넘어요 · 파일을 나눠 주세요`,
  none: 'SRT 자막을 하나도 읽지 못했어요',
}

/** Why a single cue was left out. */
export const SKIPPED = {
  time: '시각 줄이 "00:00:01,000 --> 00:00:02,000" 모양이 아니에요',
  empty: '글이 없어요',
  lines: `글 줄이 ${SRT_LINES_MAX}개를 넘어요`,
  late: '4시간보다 뒤예요',
  shortFrame: '끝이 시작보다 한 프레임 이상 뒤가 아니에요',
  short: '끝이 시작보다 뒤가 아니에요',
  control: '글에 제어 문자가 있어요',
  line: `한 줄이 ${SRT_LINE_MAX}자를 넘어요`,
  long: '글이 500자를 넘어요',
  covered: '앞 자막과 겹쳐서 남는 시간이 없어요',
}
