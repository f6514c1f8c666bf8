// Starts the installed version that the file "current" names, without a console window.
var files = new ActiveXObject('Scripting.FileSystemObject');
var here = files.GetParentFolderName(WScript.ScriptFullName);
var current = files.OpenTextFile(here + '\\current').ReadAll().split(/\r?\n/)[0];
var version = here + '\\versions\\' + current;
new ActiveXObject('WScript.Shell').Run('"' + version + '\\node.exe" "' + version + '\\host\\main.mjs"', 0);
