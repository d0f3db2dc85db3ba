export { PetStage } from './PetStage'
