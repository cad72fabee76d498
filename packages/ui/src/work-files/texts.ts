export const WORK_COPY = {
  board: '화이트보드',
  sheet: '시트',
  oldPc: 'PC 앱을 업데이트하면 여기서 볼 수 있어요',
  busy: '계속 바뀌고 있어서 저장하지 못했어요 · 잠시 뒤 다시 해 주세요',
}
