import { TIMELINE_MAX_KEYS } from '@pelmoria/contract'

export const EDIT_COPY = {
  overlap: '다른 클립과 겹쳐서 놓을 수 없어요',
  kind: '같은 종류의 트랙으로만 옮길 수 있어요',
  short: '한 프레임보다 짧게 만들 수 없어요',
  source: '원본보다 길게 늘릴 수 없어요',
  outside: '재생 위치가 이 클립 안에 있어야 나눌 수 있어요',
  none: '클립을 찾지 못했어요',
  dissolveDropped: '앞 클립과 떨어져서 디졸브를 뺐어요',
  noRoom: '전환을 넣을 여유가 없어요 · 앞 클립과 바로 붙어 있고 원본에 잘린 앞뒤가 남아 있어야 해요',
  keyThere: '이 자리에 이미 키가 있어요',
  keysFull: `키는 한 클립에 ${TIMELINE_MAX_KEYS}개까지예요`,
  keyOutside: '재생 위치가 이 클립 안에 있어야 키를 넣을 수 있어요',
  tooBig: '이 비율은 크기 한도(7680×4320)를 넘어요',
}
