export const FOLDER_COPY = {
  title: '폴더 선택',
  path: '폴더 위치',
  up: '상위 폴더',
  folders: '이 안의 폴더',
  none: '이 안에는 폴더가 없어요',
  newFolder: '새 폴더',
  newName: '새 폴더 이름',
  make: '만들기',
  cancel: '취소',
  choose: '이 폴더 선택',
} as const
