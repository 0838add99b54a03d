import account from './account';
import assets from './assets';
import breakdown from './breakdown';
import browserControl from './browserControl';
import canvas from './canvas';
import chat from './chat';
import chatParts from './chatParts';
import chatRuns from './chatRuns';
import common from './common';
import createProject from './createProject';
import editingLibrary from './editingLibrary';
import fileEditor from './fileEditor';
import home from './home';
import inspiration from './inspiration';
import keyframes from './keyframes';
import marketplace from './marketplace';
import mediaTasks from './mediaTasks';
import notification from './notification';
import onboarding from './onboarding';
import persona from './persona';
import pipeline from './pipeline';
import publishing from './publishing';
import scheduledTasks from './scheduledTasks';
import series from './series';
import settings from './settings';
import settingsMemory from './settingsMemory';
import sfxCategories from './sfxCategories';
import skills from './skills';
import socialCollect from './socialCollect';
import speech from './speech';
import subtitles from './subtitles';
import templateMarket from './templateMarket';
import toolNames from './toolNames';
import tools from './tools';
import update from './update';
import withoutService from './withoutService';
import workspace from './workspace';

/** All areas, in the order of the table. */
export default [
  common,
  account,
  editingLibrary,
  workspace,
  canvas,
  templateMarket,
  settings,
  skills,
  settingsMemory,
  browserControl,
  speech,
  home,
  createProject,
  pipeline,
  publishing,
  assets,
  chat,
  chatParts,
  chatRuns,
  toolNames,
  mediaTasks,
  breakdown,
  fileEditor,
  onboarding,
  update,
  marketplace,
  persona,
  socialCollect,
  inspiration,
  scheduledTasks,
  notification,
  tools,
  subtitles,
  keyframes,
  sfxCategories,
  series,
  withoutService,
];
