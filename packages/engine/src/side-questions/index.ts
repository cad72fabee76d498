export { type QuestionSource, SideQuestions } from './side-questions'
export { SIDE_COPY } from './texts'
