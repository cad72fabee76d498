export const WRITE_COPY = {
  editConflict: '그사이 AI가 이 장을 고쳤어요 · 새로 그린 장에서 다시 해 주세요',
  editMiss: '이 요소는 파일에서 바로 고칠 수 없어요 · 코멘트로 AI에게 맡겨 주세요',
  editMissText: '글자만 든 요소만 바로 고칠 수 있어요 · 코멘트로 AI에게 맡겨 주세요',
  undone: '되돌렸어요',
  undoNone: '되돌릴 편집이 없어요',
  redone: '다시 했어요',
  redoNone: '다시 할 편집이 없어요',
  sorted: '순서를 바꿨어요 · 파일 이름도 새 순서로 바뀌었어요',
  sortedOnDevice: '순서를 바꿨어요',
  sortConflict: '그사이 덱이 바뀌었어요 · 새로 그린 덱에서 다시 옮겨 주세요',
  slideConflict: '그사이 AI가 덱을 바꿨어요 · 새로 그린 덱에서 다시 해 주세요',
  slideRestoreTaken:
    '같은 이름의 슬라이드가 새로 생겨 되돌리지 않았어요 · 지운 장은 덱 폴더의 .trash에 남아 있어요',
}
