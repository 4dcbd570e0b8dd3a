export { TagComponent } from './tag-component';
export { Container, Tags, TagsInput } from './tags';
