/*
 * Opens the speech model once and runs it over the files of a recording in their given order,
 * answering with one result for each.
 */
import { messageOf } from '../../../common/errors';
import { openRecogniser, type Recognise } from '../../../platform/speech';
import { answerProcess } from '../../../platform/workers';

interface Recording {
  modelPath: string;
  language: string;
  files: string[];
}

// The model takes seconds to load, so one process listens to all parts of a recording.
answerProcess('Speech recognition failed', ({ modelPath, language, files }: Recording, sendPart) => {
  const recognise = openModel(modelPath, language);
  return files.map((file, index) => {
    const heard = recognise(file);
    // The share counts files, not seconds: after the second of four it is 0.5.
    sendPart((index + 1) / files.length);
    return heard;
  });
});

function openModel(folder: string, language: string): Recognise {
  try {
    return openRecogniser(folder, language);
  } catch (error) {
    throw new Error(`The speech model in ${folder} cannot be used: ${messageOf(error)}`);
  }
}
