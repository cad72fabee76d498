/*
 * Messages of errors thrown while a graph is saved or its folder is made.
 */
import { IMAGE_DIR } from '@pelmoria/contract'

export const GRAPH_COPY = {
  noFolder: '이 대화의 폴더가 없어요',
  link: `이미지 폴더(${IMAGE_DIR})가 링크라서 쓰지 않았어요`,
  badName: '그래프 이름으로 쓸 수 없어요 · 글자·숫자·-·_만, 경로 없이 (plain name, no path)',
  unreadable: '이 이름의 파일을 읽을 수 없어서 쓰지 않았어요',
  reread: '저장한 그래프를 다시 읽지 못했어요',
}
