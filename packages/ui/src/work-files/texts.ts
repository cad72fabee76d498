import { withParticle } from '@pelmoria/contract'

export const WORK_COPY = {
  board: '화이트보드',
  sheet: '시트',
  oldPc: 'PC 앱을 업데이트하면 여기서 볼 수 있어요',
  tooBig: (names: readonly string[]) =>
    `${withParticle(names.join(', '), '는')} 1MB가 넘어 열 수 없어요 · AI에게 나눠 달라고 해 보세요`,
  busy: '계속 바뀌고 있어서 저장하지 못했어요 · 잠시 뒤 다시 해 주세요',
}
