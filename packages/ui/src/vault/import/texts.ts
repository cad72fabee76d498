export const WHAT = {
  site: '사이트 주소',
  username: '아이디',
  password: '비밀번호',
  name: '이름',
  note: '메모',
}

export const IMPORT_COPY = {
  tooBig: 'CSV 파일이 너무 커요 (2MB까지)',
  tooMany: '한 번에 2000줄까지 가져와요',
  noHeader:
    '첫 줄에 열 이름이 있어야 해요: 사이트 주소(url·사이트·주소), 아이디(username·아이디·이메일), 비밀번호(password·비밀번호)',
  ambiguous: (label: string) => `${label} 열이 둘 이상이라 어느 것을 쓸지 모르겠어요`,
  noRows: '가져올 줄이 없어요',
  quote: '따옴표가 닫히지 않은 줄이 있어 읽지 않았어요',
  encoding: 'UTF-8이 아닌 파일이라 글자가 깨져요 — UTF-8 CSV로 다시 저장해 주세요 (엑셀: CSV UTF-8)',
  cells: '칸 수가 첫 줄과 달라요 (쉼표가 든 값은 따옴표로 감싸야 해요)',
  noSite: '사이트 주소가 비어 있어요',
  notHttps: 'https 사이트 주소가 아니에요',
  noUser: '아이디가 비어 있어요',
  noPassword: '비밀번호가 비어 있어요',
  kept: (name: string) => `이미 보관함에 ${name}(으)로 있어요`,
  dup: (line: number) => `${line}번째 줄과 같은 사이트·아이디예요`,
}
