"""Prints, as JSON, what readers that we did not write find in the converters' files: read-outputs.py FILE..."""
import csv, io, json, math, sys, zipfile
import scipy.io


def read_table(text):
    # Every header begins with "idx".
    delimiter = text[3:4].strip('\n') or ';'
    return list(csv.reader(io.StringIO(text, newline=''), delimiter=delimiter))


def read_zip(path):
    with zipfile.ZipFile(path) as archive:
        texts = {name: archive.read(name).decode() for name in archive.namelist()}
    return {name: list(csv.reader(io.StringIO(text))) if name == 'Units.csv' else read_table(text) for name, text in texts.items()}


def read_array(array):
    if array.dtype.kind == 'U':
        return ''.join(array.tolist())
    by_record = lambda part: [[None if math.isnan(value) else value for value in record] for record in part.T.tolist()]
    found = {'type': array.dtype.name, 'records': by_record(array.real)}
    return {**found, 'imaginary': by_record(array.imag)} if array.dtype.kind == 'c' else found


def read_mat(path):
    structs = {name: value for name, value in scipy.io.loadmat(path).items() if not name.startswith('__')}
    return {name: {field: read_array(value[0, 0][field]) for field in value.dtype.names or []} for name, value in structs.items()}


def read(path):
    if path.endswith('.csv'):
        with open(path, encoding='utf-8', newline='') as file:
            return read_table(file.read())
    return read_zip(path) if path.endswith('.zip') else read_mat(path)


json.dump([read(path) for path in sys.argv[1:]], sys.stdout)
