// Starts the installed version that the file "current" names, without a console window.
var files = new ActiveXObject('Scripting.FileSystemObject');
var here = files.GetParentFolderName(WScript.ScriptFullName);
var version = here + '\\versions\\' + files.OpenTextFile(here + '\\current').ReadLine();
new ActiveXObject('WScript.Shell').Run('"' + version + '\\node.exe" "' + version + '\\host\\main.mjs"', 0);
