export { formatMinutesSeconds } from '../../../common/text';
