/**
 * Holds the Korean texts for viewing and editing documents. useDocEdit recognizes a shown conflict
 * warning by comparing the note with `docConflict`, so no other note may have the same text.
 */
export const DOC_COPY = {
  docsEmpty: '아직 문서가 없어요. 대화에서 "문서로 정리해 줘"처럼 말하면 AI가 여기에 써요.',
  docsOldPc: '이 PC의 pelmoria가 옛 버전이라 문서를 보여 줄 수 없어요 · PC 앱을 업데이트해 주세요',
  docPick: '문서 고르기',
  docEdit: '편집',
  docSave: '저장',
  docCancel: '취소',
  docDropped: '고친 글을 버렸어요',
  docCopy: 'Markdown 복사',
  docCopied: '복사했어요',
  docSaved: '저장했어요',
  docEditBox: '문서 내용',
  docRaw: '마크다운으로',
  docRich: '보이는 대로',
  docEditorLoading: '편집기를 여는 중…',
  docEditorFailed: '편집기를 불러오지 못해서 마크다운으로 열었어요 · 새로고침하면 보이는 대로 고칠 수 있어요',
  docConflict:
    'AI가 그사이 이 문서를 고쳤어요. 고친 글은 그대로 남겨 뒀어요 — 다시 저장하면 AI의 새 내용을 덮어써요.',
} as const
