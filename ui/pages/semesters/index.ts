export { default as SemestersPage } from './SemestersPage.tsx';
