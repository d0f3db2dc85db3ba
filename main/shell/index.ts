export { answerRequests, answerUnbuilt, type Handlers, tellPage, tellPages } from './requests'
