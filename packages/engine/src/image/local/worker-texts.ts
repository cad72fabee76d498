/**
 * Korean texts for the ways in which the local worker can fail, shown to the user as failure
 * reasons.
 */
export const WORKER_COPY = {
  cancelled: 'cancelled',
  oom: 'GPU 메모리가 모자라요 · 더 작은 크기나 SD 1.5로 해 보세요',
  load: '모델을 불러오지 못했어요',
  badRequest: '로컬 워커가 요청을 받지 않았어요',
  internal: '로컬 워커에서 오류가 났어요',
  import: '로컬 워커의 Python 환경이 깨졌어요 · 앱 › ImagePelmoria에서 다시 설치해 주세요',
  // Null gives "(code ?)", as when a signal ended the process.
  exited: (code: number | null) => `로컬 워커가 멈췄어요 (code ${code ?? '?'})`,
  startTimeout: '로컬 워커가 너무 오래 시작하지 않았어요',
  jobTimeout: '로컬 워커가 너무 오래 답하지 않아 멈췄어요',
  noImage: '로컬 워커가 이미지 없이 끝났어요',
  notInstalled: '로컬 GPU 워커가 설치되어 있지 않아요 · 앱 › ImagePelmoria에서 설치해 주세요',
}
