/**
 * Holds the Korean messages for a start that fails, for choosing a folder and for opening things.
 * The texts that name the data folder are functions, as its path varies.
 */
export const TEXTS = {
  noBrowser:
    'Chrome, Edge 또는 Chromium 브라우저를 찾지 못했어요. 하나를 설치한 다음 pelmoria를 다시 시작해 주세요.',
  noDisplay: '창을 띄울 화면이 없으니 데스크톱 환경에서 pelmoria를 다시 시작해 주세요.',
  browserBusy: 'pelmoria가 쓰던 브라우저가 아직 꺼지지 않았어요. 그 창을 닫은 다음 다시 시작해 주세요.',
  browserEnded: '브라우저가 시작하자마자 꺼졌어요.',
  silentInstance: '이미 켜져 있는 pelmoria가 대답하지 않아요. 그 pelmoria를 끈 다음 다시 시작해 주세요.',
  longPath: (folder: string) => `데이터 폴더의 경로가 너무 길어요: ${folder}`,
  readOnly: (folder: string) =>
    `데이터 폴더에 쓸 수 없어요. 쓰기 권한을 주거나, 읽기 전용인 디스크라면 옮긴 다음 다시 시작해 주세요: ${folder}`,
  chooseFolder: '폴더 선택',
  cannotOpen: '열 수 있는 프로그램을 찾지 못했어요.',
}
