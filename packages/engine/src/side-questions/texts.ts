/** What the person reads about side questions. */
export const SIDE_COPY = {
  feature: '곁질문',
  notHere: '이 대화에서는 곁질문을 쓸 수 없어요',
  empty: '물어볼 내용을 적어 주세요',
  notReady: '아직 물어볼 대화 내용이 없어요 — 대화를 시작하면 물어볼 수 있어요',
  busy: '앞 곁질문에 답하는 중이에요 — 끝나면 다시 물어봐 주세요',
  failed: '답을 받지 못했어요 — 다시 물어보거나 본 대화에서 물어봐 주세요',
  timeout: '답이 너무 늦어져서 그만뒀어요 — 다시 물어봐 주세요',
}
