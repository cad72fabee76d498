export const RUN_COPY = {
  noWorker: '이 PC에는 로컬 GPU 워커가 없어요 · 앱 › ImagePelmoria에서 설치하거나 다른 모델을 골라 주세요',
  noModel: (id: string) => `모델을 찾을 수 없어요: ${id}`,
  noKey: (provider: string) => `${provider} 키가 없어요 · 앱 › ImagePelmoria에서 넣어 주세요`,
  noRemote: '다른 PC로 보낼 수 없어요 · pelmoria에 로그인해 주세요',
  notPriced:
    '저장된 결과나 파일이 그사이 바뀌어서 예상에 없던 비용이 들어요 · 이 노드는 돌리지 않았어요 · 다시 실행해 주세요',
  noRoom: '디스크에 남은 공간이 거의 없어서 이 노드는 돌리지 않았어요 · 공간을 비운 뒤 다시 실행해 주세요',
  codeNotResumed:
    '앱이 다시 켜져서 Blender 스크립트는 돌리지 않았어요 · 다시 실행해 주세요 (스크립트는 승인 뒤에만 돌아요)',
  codeNotApproved:
    '이 Blender 스크립트는 승인 카드에 없었어서 돌리지 않았어요 (그때는 저장된 결과를 쓰기로 했어요) · 다시 실행해 주세요',
}
