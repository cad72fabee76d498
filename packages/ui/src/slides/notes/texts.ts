export const NOTES_COPY = {
  label: (n: number) => `발표자 메모 · ${n}`,
  placeholder: '이 장에서 할 말을 적어 두면 발표자 화면에 보여요. 멈추면 슬라이드 파일에 저장돼요.',
  status: {
    idle: '',
    saving: '저장하는 중…',
    saved: '저장했어요',
    failed: '저장하지 못했어요',
    conflict: '',
  },
  conflict: '그사이 AI가 이 장의 메모를 바꿨어요',
  keepMine: '내 메모로 저장',
  takeTheirs: 'AI 메모 불러오기',
  lost: '그사이 AI가 메모를 바꾼 장이 있어 그 장에 쓰던 메모는 저장하지 않았어요',
}
