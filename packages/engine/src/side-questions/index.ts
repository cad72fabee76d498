export { asideMethods } from './methods'
export { SideQuestions } from './side-questions'
